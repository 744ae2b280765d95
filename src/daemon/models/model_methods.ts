/*
 * Answers requests about models: which one a request would get, what a named one can do, and what
 * a category offers. The handlers read the fields and leave choice and refusal to the functions
 * they call.
 */
import { optionalText, requiredText } from '../common/request_fields';
import type { MethodTable } from '../wire/method_table';
import { chooseModel } from './choose_model';
import type { AwaitingServices } from './first_model';
import { listModels, requireModel } from './model_catalog';

export const modelMethods: MethodTable<AwaitingServices> = {
  GetActiveModelCapabilities: (daemon, request) => chooseModel(daemon, request).model,

  GetModelCapabilities: (daemon, request) =>
    requireModel(
      daemon.providers,
      optionalText(request, 'providerInstanceId') ?? optionalText(request, 'provider'),
      requiredText(request, 'model'),
    ),

  async GetCategoryModelCatalog(daemon, request) {
    // The search has to end before the list is read, or models that it finds would be missing from
    // the answer.
    await daemon.awaitedModels.find();
    const category = optionalText(request, 'category');
    const items = listModels(daemon.providers);
    return { items: items.filter((model) => category === null || model.category === category) };
  },
};
