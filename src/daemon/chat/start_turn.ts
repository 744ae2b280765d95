import type { JsonRecord } from '../../shared/api/json_record';
import { chooseModel, type ModelServices } from '../models/choose_model';
import type { SessionRecord } from '../sessions/session_records';
import { newId } from '../state/new_id';
import type { ChatMessage } from './chat_message';
import type { ChatService } from './chat_service';
import type { Turn } from './turn';

export interface TurnParts extends ModelServices {
  chats: ChatService;
}

/** Starts a turn that no caller follows; `target` names the model as a chat request does. */
export function startTurn(
  daemon: TurnParts,
  session: SessionRecord,
  message: ChatMessage,
  target: JsonRecord = {},
): Turn {
  const chosen = chooseModel(daemon, target);
  const requestId = newId('req');
  return daemon.chats.start({ requestId, session, message, chosen, inputMode: 'start' }, null);
}
