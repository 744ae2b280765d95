/*
 * Shows what can be installed: a grid of cards filtered by the store's search query, and below it
 * a form for a folder, a coordinate or an address. Catalogue follows extensionsStore;
 * InstallFromSource follows extensionActions, whose running action locks the form and whose
 * outcome can mark its input as invalid. The typed source is local to the form.
 */
import { useStore } from '@nanostores/react';
import { FolderOpen } from 'lucide-react';
import { type FormEvent, useEffect, useMemo, useRef, useState } from 'react';
import { chooseProjectDirectory } from '../data/project_operations';
import { Button } from '../design/button';
import { Input } from '../design/input';
import { toastError } from '../design/notify';
import { useUnsavedWork } from '../design/use_unsaved_work';
import { DaemonWait } from '../navigation/daemon_wait';
import { BUILTIN_EXTENSION_CATALOGUE } from './builtin_catalogue';
import { extensionActions } from './extension_actions';
import { knownCoordinateOf } from './extension_bundle';
import { ExtensionCard } from './extension_card';
import { filterCatalogue } from './extension_lists';
import { useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';

/** For extensions that no catalogue lists. */
function InstallFromSource() {
  const texts = useExtensionTexts();
  const { running, outcome } = useStore(extensionActions.state);
  const [source, setSource] = useState('');
  // Spaces alone don't count as unsaved work.
  useUnsavedWork({ getName: () => texts.installFromSource, hasChanges: () => source.trim() !== '' });

  // The mark holds while the text equals the source that failed: changing one character removes
  // it, and typing the same text again brings it back.
  const isRefused = source !== '' && outcome?.isFailure === true && outcome.subject === source;
  const form = useRef<HTMLFormElement>(null);
  // The failure's text stands above the cards and moves them down.
  useEffect(() => {
    // With "nearest" the page scrolls no further than needed, and not at all if the form is in
    // view already.
    if (isRefused) form.current?.scrollIntoView({ block: 'nearest' });
  }, [isRefused]);

  async function chooseFolder() {
    try {
      const folder = await chooseProjectDirectory();
      // An empty answer leaves the typed source as it was.
      if (folder) setSource(folder);
    } catch (error) {
      toastError(error);
    }
  }
  async function install(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The field is emptied only after a success. After a failure the text stays, so that it can be
    // corrected, and isRefused needs it for its comparison.
    if (source.trim() !== '' && (await extensionActions.installFromSource(source))) setSource('');
  }
  return (
    <form
      ref={form}
      onSubmit={install}
      className="flex flex-col gap-card-gap rounded-xl border border-border-subtle bg-card p-panel shadow-sm"
    >
      <div className="flex flex-col gap-stack">
        <h2 className="font-semibold text-base">{texts.installFromSource}</h2>
        <p className="text-muted-foreground text-xs">{texts.sourceHint}</p>
      </div>
      <div className="flex flex-wrap gap-item-gap">
        <Input
          className="min-w-preset flex-1 basis-files font-mono"
          aria-label={texts.sourceLabel}
          aria-invalid={isRefused}
          placeholder={texts.sourcePlaceholder}
          spellCheck={false}
          disabled={running !== null}
          value={source}
          onValueChange={setSource}
        />
        <Button variant="outline" disabled={running !== null} onClick={chooseFolder}>
          <FolderOpen aria-hidden />
          {texts.chooseFolder}
        </Button>
        <Button type="submit" disabled={running !== null || source.trim() === ''}>
          {running?.action === 'install-source' ? texts.installing : texts.previewAndInstall}
        </Button>
      </div>
    </form>
  );
}

function Catalogue() {
  const texts = useExtensionTexts();
  // Until the lists are read there is a waiting line, or nothing at all once bundlesError is set;
  // ExtensionSidebarList shows that error with a button to retry.
  const { bundles, installed, searchQuery, areListsRead, bundlesError } = useStore(extensionsStore.state);
  // With no bundles in the store, the search runs over the built-in catalogue instead. The memo
  // has to stand above the early return, because React needs the same hooks on each render.
  const found = useMemo(
    () => filterCatalogue(bundles.length > 0 ? bundles : BUILTIN_EXTENSION_CATALOGUE, searchQuery),
    [bundles, searchQuery],
  );
  // Extensions that are installed already would be offered for installation.
  if (!areListsRead) return !bundlesError && <DaemonWait>{texts.readingInstalled}</DaemonWait>;
  // The index in the card's key keeps two bundles with the same coordinate apart.
  return (
    <>
      <p className="text-muted-foreground text-xs">{texts.intro}</p>
      {found.length > 0 ? (
        <div
          data-testid="marketplace-grid"
          className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,20rem),1fr))] gap-panel"
        >
          {found.map((bundle, index) => (
            <ExtensionCard
              key={`${knownCoordinateOf(bundle)}#${index}`}
              bundle={bundle}
              installed={installed}
            />
          ))}
        </div>
      ) : (
        <p className="rounded-xl border border-border border-dashed p-layout-pad text-center text-muted-foreground text-sm">
          {texts.nothingFound}
        </p>
      )}
    </>
  );
}

/** Everything that can be installed. */
export function ExtensionMarketplace() {
  // The form doesn't depend on the lists, so a source can be installed even while the catalogue
  // shows nothing.
  return (
    <div className="flex flex-col gap-panel">
      <Catalogue />
      <InstallFromSource />
    </div>
  );
}
