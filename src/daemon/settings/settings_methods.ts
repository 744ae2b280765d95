/*
 * Answers requests about the space's settings from SpaceSettings, which holds and stores them.
 * Reading and saving a category end in the same answer, so a client that saves gets back what is
 * now stored.
 */
import { MODEL_CATEGORIES } from '../../shared/api/model_records';
import { oneOf, optionalText } from '../common/request_fields';
import type { AwaitedModels } from '../providers/awaited_models';
import type { MethodTable } from '../wire/method_table';
import type { SpaceSettings } from './space_settings';

interface Parts {
  settings: SpaceSettings;
  awaitedModels: AwaitedModels;
}

function categoryAnswer(daemon: Parts, category: string | null): object {
  return {
    categories: daemon.settings.categories(category),
    updatedAtUnixMs: daemon.settings.updatedAtUnixMs,
  };
}

export const settingsMethods: MethodTable<Parts> = {
  GetSpaceSettings: (daemon) => ({ settingsJson: JSON.stringify(daemon.settings.all) }),

  UpdateSpaceSettings(daemon, request) {
    daemon.settings.update(request);
    return daemon.settings.all;
  },

  /** The first model that is found becomes the default. */
  async GetCategorySettings(daemon, request) {
    // Awaited before the categories are read, or the answer could lack a default that is just
    // being found.
    await daemon.awaitedModels.find();
    return categoryAnswer(daemon, optionalText(request, 'category'));
  },

  SaveCategorySettings(daemon, request) {
    const category = oneOf(request, 'category', MODEL_CATEGORIES);
    // The whole request can be handed over: only known category members are taken from it, and
    // those it leaves out keep their stored values.
    daemon.settings.updateCategory(category, request);
    return categoryAnswer(daemon, category);
  },

  /** There is no earlier version of these settings that could be taken over. */
  MigrateLegacySettings: () => ({ success: true, migratedCount: 0 }),
};
