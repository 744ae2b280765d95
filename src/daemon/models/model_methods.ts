import type { CatalogModel as ListedModel } from '../../shared/api/model_records';
import type { Daemon } from '../daemon';
import type { MethodTable } from '../server/method_table';
import { optionalNumber, optionalText, requiredText, textList } from '../server/request_fields';
import { chooseModel } from './choose_model';
import { measureContext } from './context_usage';
import { modelCatalog, requireModel } from './model_catalog';

/** The models of the providers that the user has configured; none of them answers here. */
function configuredModels(daemon: Daemon): ListedModel[] {
  return daemon.providers.list().flatMap(({ name, protocols = [], modelObjects = [] }) =>
    modelObjects.map(({ id, displayName, category = 'text', protocol = protocols[0] }) => ({
      providerInstanceId: name,
      modelId: id,
      wireProtocol: protocol ?? '',
      displayName: displayName ?? id,
      category,
      isRuntimeAvailable: false,
      runtimeStatus: 'The stand-in daemon runs its own scripts only.',
    })),
  );
}

export const modelMethods: MethodTable = {
  GetActiveModelCapabilities: (daemon, request) => chooseModel(daemon.settings, request).model,

  GetModelCapabilities: (_daemon, request) =>
    requireModel(
      optionalText(request, 'providerInstanceId') ?? optionalText(request, 'provider'),
      requiredText(request, 'model'),
    ),

  GetCategoryModelCatalog(daemon, request) {
    const category = optionalText(request, 'category');
    const items = [...modelCatalog, ...configuredModels(daemon)];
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
      ...measureContext(chooseModel(daemon.settings, request).model, history, draft),
      draftRevision: optionalNumber(request, 'draftRevision') ?? 0,
    };
  },
};
