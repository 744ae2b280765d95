interface Press {
  type: string;
  clientX: number;
}

/**
 * Follows a pressed button to its release and tells how far it has moved sideways. Answers what lets go before that;
 * `onEnd` is called once either way.
 */
export function followPress(
  page: EventTarget,
  press: Press,
  onMove: (travel: number) => void,
  onEnd: () => void,
): () => void {
  const [move, ...releases] = press.type.startsWith('pointer')
    ? ['pointermove', 'pointerup', 'pointercancel']
    : ['mousemove', 'mouseup'];
  const listening = new AbortController();
  const { signal } = listening;

  function end(): void {
    if (signal.aborted) return;
    listening.abort();
    onEnd();
  }

  page.addEventListener(
    move,
    (event) => {
      if ('clientX' in event && typeof event.clientX === 'number') onMove(event.clientX - press.clientX);
    },
    { signal },
  );
  for (const release of releases) page.addEventListener(release, end, { signal });
  return end;
}
