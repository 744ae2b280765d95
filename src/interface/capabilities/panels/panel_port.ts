import type { AnswerPanel } from './provider_panel';

const HAND_OVER = { type: 'tessarin-panel-port', apiVersion: 1 };

/** Gives the panel in a frame its way to the page; the returned function takes it away again. */
export function attachPanelPort(frame: HTMLIFrameElement, answer: AnswerPanel): () => void {
  const { port1: own, port2: theirs } = new MessageChannel();
  own.onmessage = async ({ data }: MessageEvent<unknown>) => {
    const reply = await answer(data);
    if (reply) own.postMessage(reply);
  };
  // The sealed page has no origin by which it could be addressed.
  frame.contentWindow?.postMessage({ ...HAND_OVER, port: theirs }, '*', [theirs]);
  return () => {
    own.onmessage = null;
    own.close();
  };
}
