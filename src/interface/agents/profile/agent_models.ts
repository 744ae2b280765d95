import { atom, readonlyType } from 'nanostores';
import type { getCategorySettings } from '../../data/capability_operations';
import type { getCategoryModelCatalog } from '../../data/model_operations';
import type { listProviders } from '../../data/provider_operations';
import type { AgentsBanner } from '../agents_banner';
import type { AgentModels } from './agent_model_options';

interface AgentModelsClient {
  getCategoryModelCatalog: typeof getCategoryModelCatalog;
  getCategorySettings: typeof getCategorySettings;
  listProviders: typeof listProviders;
}

/** The models that an agent can be bound to. */
export function createAgentModels(client: AgentModelsClient, banner: AgentsBanner) {
  const models = atom<AgentModels>({ runtimeModels: [], settings: {}, providers: [] });
  let loads = 0;
  return {
    models: readonlyType(models),

    async load(): Promise<void> {
      loads += 1;
      const own = loads;
      const text = { category: 'text' };
      try {
        const [catalog, settings, providers] = await Promise.all([
          client.getCategoryModelCatalog(text),
          client.getCategorySettings(text),
          client.listProviders(),
        ]);
        if (own !== loads) return;
        models.set({
          runtimeModels: (catalog.items ?? []).filter(
            ({ isRuntimeAvailable, wireProtocol }) => isRuntimeAvailable && wireProtocol,
          ),
          settings: settings.categories?.text ?? {},
          providers,
        });
      } catch (error) {
        if (own === loads) banner.reportFailure('modelsFailed', error);
      }
    },

    stop(): void {
      loads += 1;
    },
  };
}
