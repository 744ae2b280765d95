import type { JsonRecord } from '../../shared/api/json_record';
import { type ChosenModel, chooseModel, type ModelServices, readTarget } from '../models/choose_model';
import { scriptedModels } from '../providers/scripted_models';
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

/** The model that would have answered, had it been there. */
function describeMissing(request: JsonRecord): ChosenModel {
  const target = readTarget(request);
  const { providerInstanceId, modelId } = target;
  const named = { providerInstanceId: providerInstanceId ?? '', modelId: modelId ?? target.groupId ?? '' };
  const model = { ...scriptedModels[0], ...named };
  return { target, model, reasoningEffort: null, serviceTier: null, fallbacks: [], missingGroupId: null };
}

/** The same for a message whose sender isn't there: when no model can answer, the turn fails, and its conversation tells why. */
export function startTurnInAnyCase(
  daemon: TurnParts,
  session: SessionRecord,
  message: ChatMessage,
  target: JsonRecord,
): Turn {
  try {
    chooseModel(daemon, target);
  } catch (refusal) {
    const chosen = describeMissing(target);
    const request = {
      requestId: newId('req'),
      session,
      message,
      chosen,
      inputMode: 'start',
      refusal,
    } as const;
    return daemon.chats.start(request, null);
  }
  return startTurn(daemon, session, message, target);
}
