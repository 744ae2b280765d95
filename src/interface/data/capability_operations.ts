/*
 * Reads the capabilities of a space, reads and saves the settings of model categories, and spreads
 * the word about a changed category. Reads pass through shared helpers under a key made from their
 * input, and a save is handed to the same flights as the settings reads. Saving announces nothing
 * by itself: the caller has to broadcast afterwards, which reaches this window by a page event and
 * the others by the window channel.
 */
import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import type { CategorySettingsAnswer, SaveCategorySettingsInput } from '../../shared/api/category_settings';
import { plainSnapshot } from './bridge_access';
import { memberUnavailable, notAvailableFor, requireRequest } from './bridge_operation';
import { getPage } from './page';
import {
  changeOf,
  createFlights,
  createSharedResults,
  requestCacheKey,
  withSingleFlightCache,
  withSingleFlightTimeout,
} from './shared_reads';
import { windowChannel } from './window_channel';

const CATEGORY_SETTINGS_EVENT = 'tessarin:category-settings-changed';
const SAVED_ELSEWHERE = 'category-settings';

const capabilities = createSharedResults<SpaceCapabilitiesAnswer>();
const categorySettings = createFlights<CategorySettingsAnswer>();

export async function getSpaceCapabilities(
  input: { spaceId?: string } = {},
): Promise<SpaceCapabilitiesAnswer> {
  // The member is looked up inside the callback, so a missing bridge shows only when the helper
  // really asks.
  return withSingleFlightCache(capabilities, requestCacheKey('getSpaceCapabilities', input), () =>
    requireRequest('getSpaceCapabilities', notAvailableFor)(input),
  );
}

export function invalidateCapabilitiesCache(): void {
  capabilities.clear();
}

/** The settings of one model category, or of all. */
export async function getCategorySettings(input?: { category?: string }): Promise<CategorySettingsAnswer> {
  // No category and a blank one share the key 'getCategorySettings:all', while 'image' gets
  // 'getCategorySettings:image'.
  return withSingleFlightTimeout(categorySettings, `getCategorySettings:${input?.category || 'all'}`, () =>
    requireRequest('getCategorySettings', memberUnavailable)(input),
  );
}

export async function saveCategorySettings(
  input: SaveCategorySettingsInput,
): Promise<CategorySettingsAnswer> {
  // Looked up first, so that without the member the save fails before it touches the flights.
  const save = requireRequest('saveCategorySettings', memberUnavailable);
  return changeOf(categorySettings, save(plainSnapshot(input)));
}

/** Tells the other screens, in every window, to read a category again. */
export function broadcastCategorySettingsChanged(category: string): void {
  const page = getPage();
  // A page event stays within its window, hence the second message through the channel.
  page?.dispatchEvent(new CustomEvent(CATEGORY_SETTINGS_EVENT, { detail: { category } }));
  windowChannel.tell(SAVED_ELSEWHERE, { category });
}

/** Another window has saved a category. */
export const onCategorySettingsSavedElsewhere = windowChannel.follow(SAVED_ELSEWHERE, (text) =>
  text('category'),
);

export function onCategorySettingsChanged(callback: (category: string) => void): () => void {
  const page = getPage();
  const listener = (event: Event) => {
    // An event without a usable category still reaches the callback, with a blank one, so the
    // change is not lost.
    const category: unknown = event instanceof CustomEvent ? event.detail?.category : undefined;
    callback(typeof category === 'string' ? category : '');
  };
  page?.addEventListener(CATEGORY_SETTINGS_EVENT, listener);
  const stopFollowingOthers = onCategorySettingsSavedElsewhere(callback);
  // Ends both subscriptions, and uses the page found at registration, since the listener hangs on
  // that one.
  return () => {
    page?.removeEventListener(CATEGORY_SETTINGS_EVENT, listener);
    stopFollowingOthers();
  };
}
