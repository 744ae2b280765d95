import { describeTask } from '../model_answers/instructions';
import type { MethodTable } from '../server/method_table';
import { optionalNumber, optionalText, requiredText, textList } from '../server/request_fields';
import { chooseModel } from './choose_model';
import { measureContext } from './context_usage';
import { isScripted, listModels, requireModel } from './model_catalog';

export const modelMethods: MethodTable = {
  GetActiveModelCapabilities: (daemon, request) => chooseModel(daemon, request).model,

  GetModelCapabilities: (daemon, request) =>
    requireModel(
      daemon.providers,
      optionalText(request, 'providerInstanceId') ?? optionalText(request, 'provider'),
      requiredText(request, 'model'),
    ),

  GetCategoryModelCatalog(daemon, request) {
    const category = optionalText(request, 'category');
    const items = listModels(daemon.providers);
    return { items: items.filter((model) => category === null || model.category === category) };
  },

  PreviewContextStats(daemon, request) {
    const sessionId = optionalText(request, 'sessionId');
    const session = sessionId === null ? null : daemon.sessions.require(sessionId);
    const { model } = chooseModel(daemon, request);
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
