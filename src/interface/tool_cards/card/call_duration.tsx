/*
 * Shows how long a tool call took, or counts the seconds while it is busy. Only the running
 * display mounts `ElapsedTime` and with it a timer, so finished calls cost none.
 */
import { useEffect, useState } from 'react';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { formatDurationMs, formatElapsedSeconds } from '../../texts/formats';
import { isBusyCall } from './call_execution';

const TICK_MS = 1000;

/** The time now, each second while somebody can see it. */
export function useSeconds(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    let timer: ReturnType<typeof setInterval> | undefined;
    const tick = () => setNow(Date.now());
    // Runs at the start and at each change of visibility. Clearing first keeps two timers from
    // running side by side; the tick at once corrects a time that stood still while the page was
    // hidden.
    const follow = () => {
      clearInterval(timer);
      if (document.hidden) return;
      tick();
      timer = setInterval(tick, TICK_MS);
    };
    follow();
    document.addEventListener('visibilitychange', follow);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', follow);
    };
  }, []);
  return now;
}

function ElapsedTime({ startedAtMs }: { startedAtMs?: number }) {
  // Stands in for a missing start: it keeps the time of the first drawing, so the count then
  // begins near zero.
  const [firstSeenAt] = useState(Date.now);
  return formatElapsedSeconds(useSeconds() - (startedAtMs ?? firstSeenAt));
}

/** How long the call took, or has been running. */
export function CallDuration({ part }: { part: ToolUiPart }) {
  const isLive = isBusyCall(part);
  // A finished call without a duration counts as 0; if the formatter gives an empty text, the
  // whole element is left out.
  const duration = isLive ? '' : formatDurationMs(part.durationMs ?? 0);
  if (!isLive && !duration) return null;
  return (
    <span
      className="shrink-0 text-2xs text-muted-foreground tabular-nums"
      data-testid="tool-duration-ms"
      data-live={isLive}
    >
      {isLive ? <ElapsedTime startedAtMs={part.startedAtMs} /> : duration}
    </span>
  );
}
