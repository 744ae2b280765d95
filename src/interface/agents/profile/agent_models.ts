import { computed } from 'nanostores';
import { providerList, textCatalog, textSettings } from '../../stores/text_models';
import type { AgentsBanner } from '../agents_banner';
import type { AgentModels } from './agent_model_options';

/** The models that an agent can be bound to; null as long as they are not read. */
export const agentModels = computed(
  [textCatalog.known, textSettings.known, providerList.known],
  (catalog, settings, providers): AgentModels | null =>
    catalog.value &&
    settings.value &&
    providers.value && {
      runtimeModels: catalog.value.filter(
        ({ isRuntimeAvailable, wireProtocol }) => isRuntimeAvailable && wireProtocol,
      ),
      settings: settings.value,
      providers: providers.value,
    },
);

/** Keeps them current until the answer is called. */
export function followAgentModels(banner: AgentsBanner): () => void {
  const removals = [
    banner.followRead(textCatalog.live, 'modelsFailed'),
    banner.followRead(textSettings.live, 'modelsFailed'),
    banner.followRead(providerList.live, 'modelsFailed'),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
