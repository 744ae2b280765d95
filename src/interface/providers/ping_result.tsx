import { CircleAlert, CircleCheck, LoaderCircle } from 'lucide-react';
import { useProvidersTexts } from './providers_texts';

/** A connection test, which the page runs. */
export interface PingState {
  pingStatus?: 'idle' | 'testing' | 'success' | 'error';
  pingMs?: number | null;
  pingError?: string;
}

interface PingResultProps extends PingState {
  testingText: string;
  describeSuccess: (ms: number | null) => string;
}

export function PingResult({
  pingStatus = 'idle',
  pingMs = null,
  pingError,
  testingText,
  describeSuccess,
}: PingResultProps) {
  const texts = useProvidersTexts();
  if (pingStatus === 'idle') return null;
  return (
    <p
      role="status"
      data-testid="detail-ping-result"
      className="flex items-center gap-control-tight text-muted-foreground text-xs [&_svg]:size-icon-2xs [&_svg]:shrink-0"
    >
      {pingStatus === 'testing' && (
        <>
          <LoaderCircle aria-hidden className="animate-spin" />
          {testingText}
        </>
      )}
      {pingStatus === 'success' && (
        <>
          <CircleCheck aria-hidden className="text-success" />
          {describeSuccess(pingMs)}
        </>
      )}
      {pingStatus === 'error' && (
        <>
          <CircleAlert aria-hidden className="text-destructive-text" />
          <span className="select-text break-words">{texts.probeFailed(pingError || texts.unreachable)}</span>
        </>
      )}
    </p>
  );
}
