/*
 * Shows either the catalogue of extensions or the detail of one, depending on whether the store's
 * selected id resolves to an extension. The store and the page's address follow each other:
 * opening and closing write the address, and a changed address is adopted back into the store.
 * Around that, effects hand over the focus, set the breadcrumb and drop the message of an action
 * once it no longer applies.
 */
import { useStore } from '@nanostores/react';
import { ArrowLeft, RotateCw } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { Button } from '../design/button';
import { handFocusTo } from '../design/focus_handover';
import { mergeClasses } from '../design/merge_classes';
import { RetryLine } from '../design/message_lines';
import { SearchField } from '../design/search_field';
import { DaemonWait } from '../navigation/daemon_wait';
import { activeSpaceId } from '../stores/active_space_read';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';
import { BUILTIN_EXTENSION_CATALOGUE } from './builtin_catalogue';
import { extensionActions } from './extension_actions';
import { describeBundle } from './extension_bundle';
import { ExtensionDetail } from './extension_detail';
import { resolveSelection } from './extension_lists';
import { ExtensionMarketplace } from './extension_marketplace';
import { ExtensionOutcomeLine } from './extension_outcome';
import { useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';

const { adoptAddress, closeBundle, reloadExtensions, search } = extensionsStore;

function followAddress(): () => void {
  adoptAddress();
  window.addEventListener('hashchange', adoptAddress);
  return () => window.removeEventListener('hashchange', adoptAddress);
}

/** The button that opens an extension goes with the catalogue, the one that closes it with the extension. */
function useHandedFocus(openedId: string | undefined): void {
  const earlierId = useRef(openedId);
  useEffect(() => {
    // On the first run both ids are equal, so arriving on the page moves no focus.
    if (earlierId.current === openedId) return;
    handFocusTo('close-bundle', `view-bundle-${earlierId.current}`);
    earlierId.current = openedId;
  }, [openedId]);
}

function SearchBar() {
  const texts = useExtensionTexts();
  const { searchQuery, bundlesLoading } = useStore(extensionsStore.state);
  return (
    <div className="flex items-center gap-item-gap">
      <SearchField
        className="max-w-field flex-1"
        testid="extension-search-input"
        aria-label={texts.searchLabel}
        placeholder={texts.searchPlaceholder}
        value={searchQuery}
        onValueChange={search}
      />
      <Button variant="outline" size="icon" disabled={bundlesLoading} onClick={reloadExtensions}>
        <RotateCw aria-hidden className={mergeClasses(bundlesLoading && 'animate-spin')} />
        <span className="sr-only">{texts.refresh}</span>
      </Button>
    </div>
  );
}

function Scroller({ isHidden = false, children }: { isHidden?: boolean; children: ReactNode }) {
  return (
    <div
      hidden={isHidden}
      className="scrollbar-gutter-stable min-h-none flex-1 overflow-y-auto px-layout-pad py-panel"
    >
      <div className="mx-auto flex max-w-wide flex-col gap-panel">{children}</div>
    </div>
  );
}

/** Unlike the end of a removal, which leads back as well, this is a step of the user's own. */
function backToCatalogue(): void {
  extensionActions.forgetOutcome();
  closeBundle();
}

/** The extensions that there are, and the one that the user looks at. */
export function ExtensionsPage() {
  const texts = useExtensionTexts();
  const { selectedBundleId, searchQuery, bundles, installed, areListsRead, bundlesError } = useStore(
    extensionsStore.state,
  );
  const { outcome } = useStore(extensionActions.state);
  // Looked up again when either list changes, so an id adopted from the address before the lists
  // were read gets another chance once they arrive.
  const selection = useMemo(
    () => resolveSelection(selectedBundleId, { bundles, installed }, BUILTIN_EXTENSION_CATALOGUE),
    [selectedBundleId, bundles, installed],
  );
  const selectedName = selection && describeBundle(selection.item).name;
  const selectedFrom = selection?.source;
  useHandedFocus(selection?.item.bundleId);

  // Another space has others.
  useEffect(() => activeSpaceId.listen(closeBundle), []);
  // Before the first paint, so that the catalogue doesn't flash up in front of a detail.
  useLayoutEffect(followAddress, []);
  // Returns forgetOutcome as the cleanup, so it runs when the page goes away and not when it
  // appears.
  useEffect(() => extensionActions.forgetOutcome, []);
  // Whoever goes on has read how the last action ended.
  useEffect(() => {
    // Coming back to an empty search with nothing selected keeps the outcome, which is how the
    // message of a removal survives the closing of its detail.
    if (selectedBundleId !== null || searchQuery !== '') extensionActions.forgetOutcome();
  }, [selectedBundleId, searchQuery]);
  useEffect(() => {
    const group = selectedFrom === 'installed' ? texts.installedGroup : texts.marketplace;
    const segments = selectedName
      ? [{ label: group, onClick: backToCatalogue }, { label: selectedName }]
      : [{ label: group }];
    setRouteBreadcrumb('extensions', { onRootClick: backToCatalogue, segments });
    return () => clearRouteBreadcrumb('extensions');
  }, [texts, selectedName, selectedFrom]);

  // The catalogue is hidden but stays mounted, while the detail's scroller is keyed by bundle id
  // and starts afresh for another extension. An extension from the installed list shows at once;
  // for one from elsewhere the detail waits until both lists are read, because before that nobody
  // can tell whether it is installed.
  return (
    <div className="flex h-full flex-col">
      <h1 className="sr-only">{texts.heading}</h1>
      <header className="scrollbar-gutter-stable overflow-hidden border-border-subtle border-b px-layout-pad py-card-gap">
        {/* In the column of the cards. */}
        <div className="mx-auto flex max-w-wide flex-col gap-item-gap">
          <SearchBar />
          {bundlesError && <RetryLine message={bundlesError} onRetry={reloadExtensions} />}
          {outcome && !selection && <ExtensionOutcomeLine {...outcome} />}
        </div>
      </header>
      {/* Stays where the user scrolled it to. */}
      <Scroller isHidden={selection !== null}>
        <ExtensionMarketplace />
      </Scroller>
      {selection && (
        <Scroller key={selection.item.bundleId}>
          <Button
            variant="ghost"
            size="sm"
            testid="close-bundle"
            className="-ml-badge-inset self-start"
            onClick={backToCatalogue}
          >
            <ArrowLeft aria-hidden />
            {texts.backToSearch}
          </Button>
          {(areListsRead || selectedFrom === 'installed') && <ExtensionDetail {...selection} />}
          {!areListsRead && !bundlesError && <DaemonWait>{texts.readingInstalled}</DaemonWait>}
        </Scroller>
      )}
    </div>
  );
}

export default ExtensionsPage;
