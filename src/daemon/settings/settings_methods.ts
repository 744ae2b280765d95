import { MODEL_CATEGORIES } from '../../shared/api/model_records';
import type { Daemon } from '../daemon';
import type { MethodTable } from '../server/method_table';
import { oneOf, optionalText } from '../server/request_fields';

function categoryAnswer(daemon: Daemon, category: string | null): object {
  return {
    categories: daemon.settings.categories(category),
    updatedAtUnixMs: daemon.settings.updatedAtUnixMs,
  };
}

export const settingsMethods: MethodTable = {
  GetSpaceSettings: (daemon) => ({ settingsJson: JSON.stringify(daemon.settings.all) }),

  UpdateSpaceSettings(daemon, request) {
    daemon.settings.update(request);
    return daemon.settings.all;
  },

  GetCategorySettings: (daemon, request) => categoryAnswer(daemon, optionalText(request, 'category')),

  SaveCategorySettings(daemon, request) {
    const category = oneOf(request, 'category', MODEL_CATEGORIES);
    daemon.settings.updateCategory(category, request);
    return categoryAnswer(daemon, category);
  },

  /** There is no earlier version of these settings that could be taken over. */
  MigrateLegacySettings: () => ({ success: true, migratedCount: 0 }),
};
