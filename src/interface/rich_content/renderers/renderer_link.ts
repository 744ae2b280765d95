import { PORT_MESSAGE, type RendererInit, type RendererPush } from './renderer_protocol';
import type { AnswerRenderer } from './renderer_requests';

interface RendererLinkSurroundings {
  getFrameWindow(): Pick<Window, 'postMessage'> | null | undefined;
  createInit(): RendererInit;
  answer: AnswerRenderer;
}

/** Many a page begins to listen only a moment after it has loaded. */
const LISTENING_MS = 50;

/** The one way between a renderer's page and the application: the port that each loaded page gets. */
export function createRendererLink({ getFrameWindow, createInit, answer }: RendererLinkSurroundings) {
  /** A second one only where the page may have missed the first. It may use either. */
  let ports: MessagePort[] = [];
  let mayHaveMissed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The target and place that the renderer knows of. */
  let knownContext = '';

  const push = (message: RendererPush) => {
    for (const port of ports) port.postMessage(message);
  };

  function connect(): void {
    const frame = getFrameWindow();
    if (!frame) return;
    const { port1, port2 } = new MessageChannel();
    ports.push(port1);
    port1.onmessage = async ({ data }: MessageEvent<unknown>) => {
      mayHaveMissed = false;
      const reply = await answer(data);
      if (reply) port1.postMessage(reply); // A closed port drops it.
    };
    const init = createInit();
    knownContext = JSON.stringify([init.placement, init.target]);
    // The sealed page has no origin by which it could be addressed.
    frame.postMessage({ ...PORT_MESSAGE, port: port2, init }, '*', [port2]);
  }

  return {
    /** The page has loaded. Not every page says that it listens. */
    noteLoad(): void {
      clearTimeout(timer);
      timer = setTimeout(() => {
        if (ports.length > 0) return;
        mayHaveMissed = true;
        connect();
      }, LISTENING_MS);
    },

    /** The page says that it listens. */
    noteReady(): void {
      if (ports.length > 0 && !mayHaveMissed) return;
      mayHaveMissed = false;
      connect();
    },

    push,

    pushContext({ placement, target }: Pick<RendererInit, 'placement' | 'target'>): void {
      const context = JSON.stringify([placement, target]);
      if (ports.length === 0 || context === knownContext) return;
      knownContext = context;
      push({ event: 'context.updated', payload: { target, placement } });
    },

    /** Another page, or the same one loaded anew, gets a port of its own. */
    close(): void {
      clearTimeout(timer);
      for (const port of ports) {
        port.onmessage = null;
        port.close();
      }
      ports = [];
    },
  };
}
