import type { MethodTable } from '../server/method_table';
import { optionalNumber, optionalText, requiredText, textList } from '../server/request_fields';
import { chooseModel } from './choose_model';
import { measureContext } from './context_usage';
import { listModels, requireModel } from './model_catalog';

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
    const history = sessionId === null ? null : daemon.sessions.history(daemon.sessions.require(sessionId));
    const draft = {
      text: optionalText(request, 'userPrompt') ?? '',
      attachmentCount: textList(request, 'attachmentIds').length,
    };
    return {
      ...measureContext(chooseModel(daemon, request).model, history, draft),
      draftRevision: optionalNumber(request, 'draftRevision') ?? 0,
    };
  },
};
