/*
 * Measures how much of a model's context a session takes up together with a draft that hasn't been
 * sent. Without a session only the draft and the model count.
 */
import { optionalNumber, optionalText, textList } from '../common/request_fields';
import { chooseModel } from '../models/choose_model';
import { measureContext, roomOf } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import type { MethodTable } from '../wire/method_table';
import type { AnswerParts } from './answer_parts';
import { writePromptPrefix } from './prompt_prefix';

export const contextMethods: MethodTable<AnswerParts> = {
  async PreviewContextStats(daemon, request) {
    const sessionId = optionalText(request, 'sessionId');
    const session = sessionId === null ? null : daemon.sessions.require(sessionId);
    const { model: chosen } = chooseModel(daemon, request);
    await daemon.services.learnWindow(chosen, { isWanted: false });
    // Has to follow the wait above, so that what was learnt of the window can be taken into
    // account.
    const model = daemon.services.fitWindow(chosen);
    // Scripted models are measured without a prefix, as they are in `compact`.
    const prefix = session && !isScripted(model) ? writePromptPrefix(daemon, session, roomOf(model)) : null;
    const draft = {
      text: optionalText(request, 'userPrompt') ?? '',
      attachmentCount: textList(request, 'attachmentIds').length,
    };
    // The revision is handed back so that the caller can tell which draft the figures belong to.
    return {
      ...measureContext(model, session && daemon.sessions.history(session), draft, prefix),
      draftRevision: optionalNumber(request, 'draftRevision') ?? 0,
    };
  },
};
