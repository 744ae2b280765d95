const BEGINNING = '#EXTM3U';

/**
 * Whether a film or sound is only a list of addresses. The browser would ask each of them as soon as it shows it, and
 * whoever wrote the list learns from what is asked.
 */
export const isPlaylist = (start: Uint8Array): boolean =>
  new TextDecoder().decode(start.subarray(0, BEGINNING.length)) === BEGINNING;

/** The first bytes of what the page would load by itself. */
export async function readStart(address: string): Promise<Uint8Array> {
  const controller = new AbortController();
  const { body } = await fetch(address, { signal: controller.signal });
  const piece = await body?.getReader().read();
  controller.abort();
  return piece?.value ?? new Uint8Array();
}
