/*
 * Wraps a lazily loaded component so that a failed load, or an error while it renders, is shown in
 * its place only. Suspense shows nothing while the file is on its way; the boundary around it
 * catches the rejection and swaps in a notice with a reload button.
 */
import { Component, type ComponentType, lazy, type ReactNode, Suspense } from 'react';
import { messageOf } from '../../shared/api/failure';
import { Button } from '../design/button';
import { unsavedWork } from '../design/unsaved_work';
import { useInLocale } from '../texts/bilingual_text';

function FailedPart({ message }: { message: string }) {
  const inLocale = useInLocale();
  return (
    <div
      role="alert"
      title={message}
      className="m-auto flex flex-col items-center gap-item-gap p-panel text-sm"
    >
      {inLocale({ zh: '这部分内容未能加载。', en: 'This part could not be loaded.' })}
      <Button variant="outline" size="xs" onClick={() => unsavedWork.leave(() => window.location.reload())}>
        {inLocale({ zh: '重新加载窗口', en: 'Reload the window' })}
      </Button>
    </div>
  );
}

/**
 * The message never goes back to null, so the notice stays until the boundary is mounted anew.
 */
class PartBoundary extends Component<{ children: ReactNode }, { message: string | null }> {
  override state = { message: null };

  static getDerivedStateFromError(error: unknown) {
    return { message: messageOf(error) };
  }

  override render() {
    const { message } = this.state;
    return message === null ? this.props.children : <FailedPart message={message} />;
  }
}

/**
 * A component whose file is fetched when it first shows. Without the file, as after an update under a running window,
 * only its own place is lost.
 */
export function fetchedPart<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): (props: Props) => ReactNode {
  // Made once per part, outside the component: inside, each render would create a new type and
  // lose the state below it. React keeps a rejected load, so mounting again does not fetch again;
  // hence the window reload.
  const Part: ComponentType<Props> = lazy(load);
  return function FetchedPart(props: Props) {
    return (
      <PartBoundary>
        <Suspense>
          <Part {...props} />
        </Suspense>
      </PartBoundary>
    );
  };
}
