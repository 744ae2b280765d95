import { recordOf, textOf } from '../../shared/api/json_record';

type Windows = EventTarget & Pick<BroadcastChannel, 'postMessage'>;

/** The channel for changes in one window that the others show, too. No window hears itself. */
export function createWindowChannel(windows: Windows) {
  return {
    tell: (kind: string, news: Readonly<Record<string, string>> = {}): void =>
      windows.postMessage({ ...news, kind }),

    /** Makes the subscription to one kind of news, of which `read` takes what it needs. */
    follow:
      <News>(kind: string, read: (text: (name: string) => string) => News) =>
      (listener: (news: News) => void): (() => void) => {
        const hear = (event: Event) => {
          const told = recordOf('data' in event ? event.data : null);
          if (told.kind === kind) listener(read((name) => textOf(told, name)));
        };
        windows.addEventListener('message', hear);
        return () => windows.removeEventListener('message', hear);
      },
  };
}

export type WindowChannel = ReturnType<typeof createWindowChannel>;

/** The other windows of the application; where there is no window, there are no others, either. */
export const otherWindows: Windows =
  typeof window === 'undefined'
    ? Object.assign(new EventTarget(), { postMessage: () => {} })
    : new BroadcastChannel('tessarin.windows');

export const windowChannel = createWindowChannel(otherWindows);
