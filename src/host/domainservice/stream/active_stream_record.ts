import type { ChatStreamEnvelope, StreamFailure } from '../../../shared/api/sessions/types';
import type { StreamSubscription } from '../../call/connect_rpc/daemon_channel';

/** One running chat or assistant stream of a window, kept under its request id. */
export interface ActiveStreamRecord {
  requestId: string;
  sessionId: string;
  projectId?: string;
  subscription: StreamSubscription | null;
  hasSeenTurnCompleted: boolean;
  isTerminal: boolean;
  isStopping: boolean;
  stopOutcome: string | null;
  pendingComplete: boolean;
  pendingError: StreamFailure | null;
  /** Text for which the window has had no time yet. */
  waitingChunk: ChatStreamEnvelope | null;
  isWindowBusy: boolean;
}
