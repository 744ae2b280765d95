import { onUnannouncedChange } from './data/unannounced_changes';
import { setUserPreferences } from './data/user_preferences_operations';
import { unsavedWork } from './design/unsaved_work';
import { createUnkeptDrafts } from './session_chat/unkept_drafts';
import { startUpdateNews } from './settings/updates/update_news';
import { refreshAppEnvironment } from './shell/app_environment';
import { composerDraftStore } from './stores/composer_draft_store';
import { sentMessageStore } from './stores/sent_message_store';
import { cleanupSessionStorageReferences } from './stores/session_storage_cleanup';
import { theme } from './stores/theme_store';
import { userPreferences } from './stores/user_preferences_store';
import { windowNews } from './stores/window_news';
import { groupLiveStore } from './team_store/group_live_store';

/** Starts the services that run for as long as the page lives and that no first picture needs. */
export function startPageServices(): void {
  startUpdateNews();
  refreshAppEnvironment();
  userPreferences.start();
  // The host gives new windows its colour before their pages can know it.
  theme.subscribe((theme) => void setUserPreferences({ theme }).catch(() => {}));
  unsavedWork.report(
    createUnkeptDrafts(() => [...composerDraftStore.listOwn(), ...sentMessageStore.listOwn()]),
  );
  onUnannouncedChange(windowNews.tellChange);
  // This store follows what all groups say, for the unread marks and whoever opens one.
  groupLiveStore.start();
  requestIdleCallback(() => cleanupSessionStorageReferences());
}
