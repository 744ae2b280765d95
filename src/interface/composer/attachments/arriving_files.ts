import { atom, readonlyType } from 'nanostores';
import type { AddedParts } from '../chat_composer_props';
import type { InsertionPoint } from '../draft/draft_editor';

/** Whether files for the shown conversation are on their way, and whether a message waits for them. */
export type Arrival = 'none' | 'arriving' | 'sent when there';

/** Files come into a draft some time after they were pasted. A message that is sent meanwhile waits for them. */
export function createArrivingFiles() {
  const arrival = atom<Arrival>('none');
  const expected = new Set<InsertionPoint>();
  let message: { missing: Set<InsertionPoint>; send(): void } | null = null;

  function update(): void {
    const here = [...expected].filter((point) => point.isHere());
    const isAwaited = here.some((point) => message?.missing.has(point));
    arrival.set(isAwaited ? 'sent when there' : here.length > 0 ? 'arriving' : 'none');
  }

  function end(point: InsertionPoint, parts: AddedParts, count: number): void {
    expected.delete(point);
    const isHere = point.isHere();
    point.insert(parts);
    if (message?.missing.delete(point)) {
      // Files that were refused, or came into a conversation that the user has left, are for the user to see first.
      if (!isHere || !parts || parts.length < count) message = null;
      else if (message.missing.size === 0) {
        // The screen learns of the new draft first.
        setTimeout(message.send);
        message = null;
      }
    }
    update();
  }

  return {
    arrival: readonlyType(arrival),
    update,

    /** Puts in what the user chooses; a message waits only for what he has chosen. */
    async choose(
      point: InsertionPoint,
      choose: (expectFiles: (count: number) => void) => AddedParts | Promise<AddedParts>,
    ): Promise<void> {
      let parts: AddedParts = null;
      let chosenCount = 0;
      try {
        parts = await choose((count) => {
          chosenCount = count;
          expected.add(point);
          update();
        });
      } catch {
        // The screen that chooses tells of it.
      }
      end(point, parts, chosenCount);
    },

    /** `count` is how many files the user gave, where that is known. */
    add(point: InsertionPoint, added: AddedParts | Promise<AddedParts>, count = 0): void {
      if (!(added instanceof Promise)) {
        point.insert(added);
        return;
      }
      expected.add(point);
      update();
      added.then(
        (parts) => end(point, parts, count),
        () => end(point, null, count),
      );
    },

    /** Sends at once, or when the files are there that the user has given to this conversation. */
    send(send: () => void): void {
      const missing = new Set([...expected].filter((point) => point.isHere()));
      message = missing.size > 0 ? { missing, send } : null;
      update();
      if (!message) send();
    },

    /** The user has thought again. Answers whether a message was waiting. */
    keep(): boolean {
      const wasWaiting = arrival.get() === 'sent when there';
      message = null;
      update();
      return wasWaiting;
    },
  };
}
