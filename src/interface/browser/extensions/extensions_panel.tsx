/*
 * Draws the panel that lists the browser's extensions and offers to add or remove them. The list,
 * the busy flag and the error come from the shared browser state, which the operations started
 * here update, so the parts of the panel need not tell each other about a change. A failure that
 * the host reports in its answer appears as the alert above the cards, while a rejected call
 * becomes a toast through run. The store address alone is kept elsewhere, as unsaved text.
 */
import { useStore } from '@nanostores/react';
import { Puzzle } from 'lucide-react';
import type { ReactNode } from 'react';
import type { InAppBrowserExtension } from '../../../shared/api/browser_records';
import { Button } from '../../design/button';
import { Card, CardContent } from '../../design/card';
import { Input } from '../../design/input';
import { toastError } from '../../design/notify';
import { useUnsavedText } from '../../stores/unsaved_texts';
import { useBrowserTexts } from '../browser_texts';
import { inappBrowser } from '../in_app_browser';

/** The host tells of most failures in its answer; what it rejects would show nowhere. */
const run = <Result,>(operation: Promise<Result>) => operation.catch(toastError);

/**
 * The automatic top margin pushes the controls to the bottom of the column, whatever the length of
 * the hint above them.
 */
function Source({ heading, hint, children }: { heading: string; hint: string; children: ReactNode }) {
  return (
    <Card>
      <CardContent className="flex flex-col gap-item-gap p-panel">
        <h3 className="font-medium text-sm">{heading}</h3>
        <p className="text-muted-foreground text-xs">{hint}</p>
        <div className="mt-auto pt-stack">{children}</div>
      </CardContent>
    </Card>
  );
}

/**
 * Installs from an address that the user types. The button is off while the address is blank or
 * another extension operation runs.
 */
function StoreSource() {
  const texts = useBrowserTexts();
  // One flag serves the whole panel: an install started from either card, or a removal, also turns
  // off this button and those of the rows.
  const { extensionsBusy } = useStore(inappBrowser.state);
  // A page that an agent shows takes the place of the panel.
  const [address, setAddress] = useUnsavedText('browser_extension', '');
  // The field is trimmed here and not while typing, so blanks around a pasted address do no harm.
  const install = async () => {
    const result = await inappBrowser.installExtensionWebStore(address.trim());
    // An address that failed stays in the field to be corrected. A rejected call doesn't get this
    // far, so it keeps the text as well.
    if (result.ok) setAddress('');
  };
  return (
    <Source heading={texts.fromStore} hint={texts.fromStoreHint}>
      <form
        className="flex gap-item-gap"
        onSubmit={(event) => {
          // Keeps the browser from sending the form itself. Enter in the field leads here too, but
          // a form whose submit button is disabled isn't submitted that way, so the button's
          // condition covers both.
          event.preventDefault();
          // The whole of install goes through run, so a rejection ends in a toast and not as an
          // unhandled one.
          void run(install());
        }}
      >
        <Input
          testid="inapp-browser-webstore-input"
          size="xs"
          className="font-mono"
          aria-label={texts.storeAddress}
          placeholder={texts.storeAddressPlaceholder}
          spellCheck={false}
          autoComplete="off"
          value={address}
          onValueChange={setAddress}
        />
        <Button
          type="submit"
          size="sm"
          testid="inapp-browser-webstore-install"
          disabled={extensionsBusy || address.trim() === ''}
        >
          {texts.install}
        </Button>
      </form>
    </Source>
  );
}

/** Its buttons always work: a dialog that the user has forgotten makes room for the next one. */
function DiskSource() {
  const texts = useBrowserTexts();
  // Neither call names a path, so the host asks for one. Until it answers, the busy flag is set,
  // which turns off the store button and the removals but not these two. A chooser that the user
  // closes comes back as canceled and leaves no error.
  return (
    <Source heading={texts.fromDisk} hint={texts.fromDiskHint}>
      <div className="flex flex-wrap gap-item-gap">
        <Button
          variant="outline"
          size="sm"
          testid="inapp-browser-import-directory"
          onClick={() => run(inappBrowser.installExtensionLocal('directory'))}
        >
          {texts.importFolder}
        </Button>
        <Button
          variant="outline"
          size="sm"
          testid="inapp-browser-import-archive"
          onClick={() => run(inappBrowser.installExtensionLocal('archive'))}
        >
          {texts.importArchive}
        </Button>
      </div>
    </Source>
  );
}

function ExtensionRow({ extension }: { extension: InAppBrowserExtension }) {
  const texts = useBrowserTexts();
  const { extensionsBusy } = useStore(inappBrowser.state);
  // Removal goes by id, while the list below uses storageId as the key of a row. Don't swap one
  // for the other.
  const { id, name, version, loaded } = extension;
  // An empty version counts as unknown. The button's label includes the extension's name, since
  // otherwise a screen reader would announce the same word for every row.
  return (
    <li className="flex items-center gap-panel px-panel py-card-pad-sm">
      <div className="min-w-none flex-1">
        <p className="truncate font-medium text-sm">{name}</p>
        <p className="font-mono text-2xs text-muted-foreground">
          {version || texts.unknownVersion} · {loaded ? texts.loaded : texts.notLoaded}
        </p>
      </div>
      <Button
        variant="outline"
        size="sm"
        testid={`inapp-browser-extension-remove-${id}`}
        aria-label={`${texts.remove} ${name}`}
        disabled={extensionsBusy}
        onClick={() => run(inappBrowser.removeExtension(id))}
      >
        {texts.remove}
      </Button>
    </li>
  );
}

/** The extensions of the window's browser. */
export function BrowserExtensionsPanel({ onClose }: { onClose(): void }) {
  const texts = useBrowserTexts();
  // The panel shows what the state holds and doesn't request the list itself. After an install or
  // a removal the rows follow by themselves, because the host's answer carries the list.
  const { extensions, extensionsError } = useStore(inappBrowser.state);
  // The alert stays until the next change of the extensions begins or a fresh list is taken; both
  // reset extensionsError.
  return (
    <section
      data-testid="inapp-browser-extensions-panel"
      aria-label={texts.extensions}
      className="scrollbar-gutter-stable min-h-none flex-1 overflow-y-auto p-layout-pad"
    >
      <div className="mx-auto flex max-w-content flex-col gap-panel">
        <div className="flex items-center gap-item-gap">
          <Puzzle aria-hidden className="size-icon-sm text-muted-foreground" />
          <h2 className="font-semibold text-base">{texts.extensions}</h2>
          <span
            data-testid="inapp-browser-extensions-panel-count"
            className="text-muted-foreground text-xs tabular-nums"
          >
            {texts.extensionCount(extensions.length)}
          </span>
          <Button
            variant="outline"
            size="sm"
            className="ml-auto"
            testid="inapp-browser-extensions-back"
            onClick={onClose}
          >
            {texts.backToPage}
          </Button>
        </div>
        {extensionsError && (
          <p
            role="alert"
            data-testid="inapp-browser-extensions-error"
            className="rounded-lg border border-destructive/veil bg-destructive/wash px-card-compact py-card-pad-sm text-destructive-text text-xs"
          >
            {extensionsError}
          </p>
        )}
        <div className="grid grid-cols-2 gap-panel">
          <StoreSource />
          <DiskSource />
        </div>
        <Card>
          {extensions.length === 0 ? (
            <p
              data-testid="inapp-browser-extensions-empty"
              className="py-empty-y text-center text-muted-foreground text-sm"
            >
              {texts.noExtensions}
            </p>
          ) : (
            <ul data-testid="inapp-browser-extensions-list" className="divide-y divide-border-subtle">
              {extensions.map((extension) => (
                <ExtensionRow key={extension.storageId} extension={extension} />
              ))}
            </ul>
          )}
        </Card>
      </div>
    </section>
  );
}
