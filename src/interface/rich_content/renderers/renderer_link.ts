import { PORT_MESSAGE, type RendererInit, type RendererPush } from './renderer_protocol';
import type { AnswerRenderer } from './renderer_requests';

interface RendererLinkSurroundings {
  getFrameWindow(): Pick<Window, 'postMessage'> | null | undefined;
  createInit(): RendererInit;
  answer: AnswerRenderer;
}

/** The one way between a renderer's page and the application: a port that each loaded page gets once. */
export function createRendererLink({ getFrameWindow, createInit, answer }: RendererLinkSurroundings) {
  let own: MessagePort | null = null;
  /** The target and place that the renderer knows of. */
  let knownContext = '';

  const push = (message: RendererPush) => own?.postMessage(message);

  return {
    /** Called when the page has loaded and when it says that it listens, whichever comes first. */
    connect(): void {
      const frame = getFrameWindow();
      if (own || !frame) return;
      const { port1, port2 } = new MessageChannel();
      own = port1;
      port1.onmessage = async ({ data }: MessageEvent<unknown>) => {
        const reply = await answer(data);
        if (reply) port1.postMessage(reply); // A closed port drops it.
      };
      const init = createInit();
      knownContext = JSON.stringify([init.placement, init.target]);
      // The sealed page has no origin by which it could be addressed.
      frame.postMessage({ ...PORT_MESSAGE, port: port2, init }, '*', [port2]);
    },

    push,

    pushContext({ placement, target }: Pick<RendererInit, 'placement' | 'target'>): void {
      const context = JSON.stringify([placement, target]);
      if (!own || context === knownContext) return;
      knownContext = context;
      push({ event: 'context.updated', payload: { target, placement } });
    },

    /** Another page, or the same one loaded anew, gets a port of its own. */
    close(): void {
      if (own) own.onmessage = null;
      own?.close();
      own = null;
    },
  };
}
