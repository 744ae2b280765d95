import { atom, readonlyType } from 'nanostores';
import type { getCategorySettings } from '../../data/capability_operations';
import type { getCategoryModelCatalog } from '../../data/model_operations';
import type { listProviders } from '../../data/provider_operations';
import { createRuns } from '../../stores/latest_run';
import type { AgentsBanner } from '../agents_banner';
import type { AgentModels } from './agent_model_options';

interface AgentModelsClient {
  getCategoryModelCatalog: typeof getCategoryModelCatalog;
  getCategorySettings: typeof getCategorySettings;
  listProviders: typeof listProviders;
}

/** The models that an agent can be bound to. */
export function createAgentModels(client: AgentModelsClient, banner: AgentsBanner) {
  /** Null as long as they are not read. */
  const models = atom<AgentModels | null>(null);
  const startLoad = createRuns();
  const repeats = banner.createRepeats('modelsFailed', models, load);

  async function load(): Promise<void> {
    const isLatest = startLoad();
    const text = { category: 'text' };
    try {
      const [catalog, settings, providers] = await Promise.all([
        client.getCategoryModelCatalog(text),
        client.getCategorySettings(text),
        client.listProviders(),
      ]);
      if (!isLatest()) return;
      repeats.end();
      models.set({
        runtimeModels: (catalog.items ?? []).filter(
          ({ isRuntimeAvailable, wireProtocol }) => isRuntimeAvailable && wireProtocol,
        ),
        settings: settings.categories?.text ?? {},
        providers,
      });
    } catch (error) {
      if (isLatest()) repeats.noteFailure(error);
    }
  }

  return {
    models: readonlyType(models),
    load,
    stop: (): void => void startLoad(),
  };
}
