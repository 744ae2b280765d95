/*
 * Passes a window's chat queue requests on to the daemon. A request's payload is turned into a
 * body by one of the readers, and the daemon's method is then called with it over the window's
 * binding. No queue state is kept here, so a new operation needs just its entries, the method's
 * name and a reader.
 */
import { chatQueueBridge } from '../../../shared/api/bridge/chat_queue.bridge';
import type { RequestEntry } from '../../../shared/api/bridge/table_entry';
import {
  queueEditBody,
  queueEnqueueBody,
  queueItemBody,
  queueModeBody,
  queueReleaseBody,
  queueReorderBody,
  queueReserveBody,
  queueResumeBody,
  queueScope,
} from '../dto/chat_queue.dto';
import { daemonCall } from './daemon_call';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

/** The daemon keeps the queues; the assistant's sessions have channels of their own for the same calls. */
export function registerChatQueueIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  const bridge = chatQueueBridge;
  const call = daemonCall(rpc);
  // Ties several channels to one method and one reader, so both kinds of session get the same
  // checks. The method is a plain string, so the compiler won't notice a misspelt name.
  const serve = <Arguments extends unknown[], Payload, Answer>(
    entries: RequestEntry<Arguments, Payload, Answer, unknown>[],
    method: string,
    readBody: (payload: unknown) => object,
  ) => {
    for (const entry of entries) {
      // readBody runs while the arguments are being built, before call starts, so a payload that
      // it refuses doesn't reach the daemon. As the handler is async, the error comes out as a
      // rejected promise.
      gate.handle(entry, async (binding, payload) => call(binding, method, readBody(payload)));
    }
  };

  serve([bridge.queueState, bridge.assistantQueueState], 'GetQueueStateAsync', queueScope);
  serve([bridge.queueEnqueue, bridge.assistantQueueEnqueue], 'EnqueueQueueItemAsync', queueEnqueueBody);
  serve([bridge.queueCancel, bridge.assistantQueueCancel], 'CancelQueueItemAsync', queueItemBody);
  serve([bridge.queueEdit, bridge.assistantQueueEdit], 'EditQueueItemAsync', queueEditBody);
  serve([bridge.queueReserve, bridge.assistantQueueReserve], 'ReserveNextQueueItemAsync', queueReserveBody);
  serve([bridge.queueRelease, bridge.assistantQueueRelease], 'ReleaseQueueItemsAsync', queueReleaseBody);
  serve(
    [bridge.queueSetConsumptionMode, bridge.assistantQueueSetConsumptionMode],
    'SetQueueConsumptionModeAsync',
    queueModeBody,
  );
  serve([bridge.queueReorder, bridge.assistantQueueReorder], 'ReorderQueueItemsAsync', queueReorderBody);
  serve([bridge.queueResume, bridge.assistantQueueResume], 'ResumeQueueAsync', queueResumeBody);
}
