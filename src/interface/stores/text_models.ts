import type { CategorySettings } from '../../shared/api/category_settings';
import type { CatalogModel } from '../../shared/api/model_records';
import { MODELS_FOUND, type ProviderRecord } from '../../shared/api/provider_records';
import { getCategorySettings, onCategorySettingsChanged } from '../data/capability_operations';
import { getCategoryModelCatalog } from '../data/model_operations';
import { onProjectEventChanged } from '../data/project_activity_operations';
import { getProviderDetails } from '../data/provider_operations';
import { createLiveRead, type Sign, usualSigns } from './live_read';
import { onProviderModelsChanged } from './provider_models_event';

const text = { category: 'text' };

const signs: readonly Sign[] = [
  ...usualSigns,
  onProviderModelsChanged,
  (listener) => onProjectEventChanged(({ action }) => action === MODELS_FOUND && listener()),
  (listener) => onCategorySettingsChanged((category) => (!category || category === 'text') && listener()),
];

/** The models that agents can talk with, as the daemon has found them. */
export const textCatalog = createLiveRead(
  { zh: '模型列表', en: 'the models' },
  async (): Promise<readonly CatalogModel[]> => (await getCategoryModelCatalog(text)).items ?? [],
  signs,
);

/** Which of them the user has chosen for the space. */
export const textSettings = createLiveRead(
  { zh: '模型设置', en: 'the settings of the models' },
  async (): Promise<CategorySettings> => (await getCategorySettings(text)).categories?.text ?? {},
  signs,
);

/** The services that models come from, those for pictures and sound too. */
export const providerList = createLiveRead<readonly ProviderRecord[]>(
  { zh: '服务商', en: 'the providers' },
  getProviderDetails,
  signs,
);
