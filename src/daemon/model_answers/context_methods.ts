import { optionalNumber, optionalText, textList } from '../common/request_fields';
import { chooseModel } from '../models/choose_model';
import { measureContext } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import type { MethodTable } from '../wire/method_table';
import type { AnswerParts } from './answer_parts';
import { describeTask } from './instructions';

export const contextMethods: MethodTable<AnswerParts> = {
  async PreviewContextStats(daemon, request) {
    const sessionId = optionalText(request, 'sessionId');
    const session = sessionId === null ? null : daemon.sessions.require(sessionId);
    const { model: chosen } = chooseModel(daemon, request);
    await daemon.services.learnWindow(chosen, { isWanted: false });
    const model = daemon.services.fitWindow(chosen);
    const instructions = session && !isScripted(model) ? describeTask(daemon, session) : undefined;
    const draft = {
      text: optionalText(request, 'userPrompt') ?? '',
      attachmentCount: textList(request, 'attachmentIds').length,
    };
    return {
      ...measureContext(model, session && daemon.sessions.history(session), draft, instructions),
      draftRevision: optionalNumber(request, 'draftRevision') ?? 0,
    };
  },
};
