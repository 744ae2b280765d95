import { CircleAlert } from 'lucide-react';
import { Component, type ReactNode } from 'react';
import { Button } from '../design/button';
import { useShellTexts } from './shell_texts';

/** In place of a screen that couldn't be fetched or drawn. */
export function ScreenFailure({ routeId, message }: { routeId: string; message: string }) {
  const texts = useShellTexts();
  return (
    <div
      role="alert"
      className="m-auto flex max-w-dialog flex-col items-center gap-item-gap p-layout-pad text-center"
    >
      <CircleAlert aria-hidden strokeWidth={1.5} className="size-icon-xl text-destructive-text" />
      <p className="font-semibold text-base">Failed to load route: {routeId}</p>
      <p className="select-text break-words font-mono text-muted-foreground text-xs">{message}</p>
      <Button variant="outline" size="sm" className="mt-item-gap" onClick={() => window.location.reload()}>
        {texts.reload}
      </Button>
    </div>
  );
}

interface ScreenBoundaryProps {
  routeId: string;
  children: ReactNode;
}

/** Keeps a screen's fault from taking the window with it. */
export class ScreenBoundary extends Component<ScreenBoundaryProps, { message: string | null }> {
  override state = { message: null };

  static getDerivedStateFromError(error: unknown) {
    return { message: error instanceof Error ? error.message : String(error) };
  }

  override render() {
    const { message } = this.state;
    if (message === null) return this.props.children;
    return <ScreenFailure routeId={this.props.routeId} message={message} />;
  }
}
