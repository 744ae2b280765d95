import { useStore } from '@nanostores/react';
import { useEffect, useState } from 'react';
import type { ModelCategory } from '../../shared/api/model_records';
import {
  broadcastCategorySettingsChanged,
  getCategorySettings,
  onCategorySettingsSavedElsewhere,
  saveCategorySettings,
} from '../data/capability_operations';
import { getCategoryModelCatalog } from '../data/model_operations';
import { getProviderDetails } from '../data/provider_operations';
import { getSpaceSettings } from '../data/space_settings_operations';
import { notify } from '../design/notify';
import { daemonStatus } from '../stores/daemon_status_store';
import { onProviderModelsChanged } from '../stores/provider_models_event';
import { workspaceStore } from '../stores/workspace_store';
import { formatMessage } from '../texts/message_formatter';
import { type CategoryEditor, createCategoryEditor } from './category_editor';

const client = {
  getCategoryModelCatalog,
  getCategorySettings,
  saveCategorySettings,
  getSpaceSettings,
  getProviderDetails,
  broadcastCategorySettingsChanged,
  notify,
  formatMessage,
};

/** The editor of a category in the space and daemon at hand. Each keeps its own edits and saves. */
export function useCategoryEditor(category: ModelCategory): CategoryEditor {
  const status = useStore(daemonStatus);
  const { activeSpaceId } = useStore(workspaceStore.state);
  const [editors] = useState(() => new Map<string, CategoryEditor>());

  // While the daemon is away, what shows stays.
  const [home, setHome] = useState('');
  const currentHome = status?.daemonUrl ? `${status.daemonUrl}::${status.dataDir ?? ''}` : home;
  if (currentHome !== home) setHome(currentHome);

  const key = [currentHome, activeSpaceId, category].join('::');
  const editor = editors.get(key) ?? createCategoryEditor(category, client);
  editors.set(key, editor);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new status may bring other models.
  useEffect(() => {
    editor.load();
  }, [editor, status]);
  useEffect(() => onProviderModelsChanged(() => editor.load({ isFresh: true })), [editor]);
  // A save writes all groups, so an old copy of them would undo what another window has done.
  useEffect(() => onCategorySettingsSavedElsewhere(() => editor.load({ isFresh: true })), [editor]);
  useEffect(
    () => () => {
      for (const { stop } of editors.values()) stop();
    },
    [editors],
  );
  return editor;
}
