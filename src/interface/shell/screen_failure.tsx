/*
 * Shows a message and the ways out in place of a screen. The routed screen uses it directly when a
 * fetch has failed; for faults in drawing, the boundary wraps the page, turns the caught error
 * into a message and hands its own props on to the same view.
 */
import { CircleAlert } from 'lucide-react';
import { Component, type ReactNode } from 'react';
import { messageOf } from '../../shared/api/failure';
import { PlainButton } from '../design/plain_button';
import { unsavedWork } from '../design/unsaved_work';
import { useShellTexts } from '../navigation/shell_texts';

interface ScreenFailureProps {
  routeId: string;
  message: string;
  /** For a page that fills the window. */
  onBack?: () => void;
}

/** In place of a screen that couldn't be fetched or drawn. */
export function ScreenFailure({ routeId, message, onBack }: ScreenFailureProps) {
  const texts = useShellTexts();
  // The reload is handed to unsavedWork.leave and not called directly, as other parts of the
  // window may still hold work that it would discard.
  return (
    <div
      role="alert"
      // The host looks for it when it judges a new interface.
      data-screen-failure
      className="m-auto flex max-w-dialog flex-col items-center gap-item-gap p-layout-pad text-center"
    >
      <CircleAlert aria-hidden strokeWidth={1.5} className="size-icon-xl text-destructive-text" />
      <p className="font-semibold text-base">Failed to load route: {routeId}</p>
      <p className="select-text break-words text-muted-foreground text-xs">{message}</p>
      <div className="mt-item-gap flex gap-item-gap">
        {onBack && (
          <PlainButton variant="outline" size="sm" onClick={onBack}>
            {texts.back}
          </PlainButton>
        )}
        <PlainButton
          variant="outline"
          size="sm"
          onClick={() => unsavedWork.leave(() => window.location.reload())}
        >
          {texts.reload}
        </PlainButton>
      </div>
    </div>
  );
}

interface ScreenBoundaryProps extends Pick<ScreenFailureProps, 'routeId' | 'onBack'> {
  children: ReactNode;
}

/** Keeps a screen's fault from taking the window with it. */
export class ScreenBoundary extends Component<ScreenBoundaryProps, { message: string | null }> {
  /**
   * Null means no fault. Nothing sets it back, so a boundary that has caught an error shows the
   * failure until it is mounted anew, which the caller brings about with a new key.
   */
  override state = { message: null };

  /**
   * React calls this for errors thrown while the children are drawn, not for those in event
   * handlers or rejected promises.
   */
  static getDerivedStateFromError(error: unknown) {
    return { message: messageOf(error) };
  }

  override render() {
    const { message } = this.state;
    const { children, ...rest } = this.props;
    // Compared with null, so that an error with an empty message still counts as a fault.
    return message === null ? children : <ScreenFailure {...rest} message={message} />;
  }
}
