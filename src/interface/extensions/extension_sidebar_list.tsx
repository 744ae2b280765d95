/*
 * Lists the installed extensions in the sidebar, external ones first and built-in ones under a
 * heading of their own. The lists come from extensionsStore and are grouped by buildSidebarGroups;
 * a click opens the row's coordinate in the store and then calls onOpen. The lines for loading,
 * failure and emptiness stand above the rows and don't hide rows that are already known.
 */
import { useStore } from '@nanostores/react';
import { useMemo } from 'react';
import type { ExtensionBundle } from '../../shared/api/extension_records';
import { Button } from '../design/button';
import { LoadingLine } from '../design/loading_line';
import { useDaemonAbsence } from '../navigation/daemon_wait';
import { describeBundle } from './extension_bundle';
import { buildSidebarGroups, type ExtensionSidebarRow } from './extension_lists';
import { type ExtensionTexts, useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';

function spaceStateOf({ selected, selectionError }: ExtensionBundle, texts: ExtensionTexts): string {
  // Selection goes first, so a selected extension counts as used even if it carries an error.
  // Without selection, an error is read as a version still to be chosen.
  if (selected) return texts.selectedInSpace;
  return selectionError ? texts.needsVersion : texts.notSelectedInSpace;
}

interface RowProps {
  row: ExtensionSidebarRow;
  testid: string;
  /** Below the name, after the version. */
  status: string;
  onOpen(): void;
}

function Row({ row: { coordinate, item }, testid, status, onOpen }: RowProps) {
  // Each row reads the open coordinate from the store itself, so the list needn't pass it down.
  const { selectedBundleId } = useStore(extensionsStore.state);
  const { name, meta } = describeBundle(item);
  // The attribute aria-current tells assistive technology which row is open and also drives the
  // highlight through the aria-[current] classes. With undefined React leaves the attribute out,
  // so neither applies.
  return (
    <button
      type="button"
      data-testid={`${testid}-${item.bundleId}`}
      aria-current={coordinate === selectedBundleId ? 'page' : undefined}
      onClick={() => {
        // This is the same value that aria-current is compared with, so both have to keep the form
        // of a coordinate, version included.
        extensionsStore.openBundle(coordinate);
        onOpen();
      }}
      className="flex w-full flex-col gap-micro rounded-md px-card-pad-sm py-control-tight text-left outline-none transition-colors hover:bg-muted/emphasis focus-visible:ring-2 focus-visible:ring-ring aria-[current]:bg-accent-soft aria-[current]:text-accent-foreground"
    >
      <span className="w-full truncate font-medium text-sm">{name}</span>
      <span className="flex w-full gap-item-gap text-2xs text-muted-foreground">
        <span className="shrink-0 font-mono">{meta}</span>
        <span className="truncate">{status}</span>
      </span>
    </button>
  );
}

const groupHeading = 'px-card-pad-sm pb-stack font-medium text-2xs text-muted-foreground';

/** The installed extensions, beside the rail. */
export function ExtensionSidebarList({ onOpen }: { onOpen(): void }) {
  const texts = useExtensionTexts();
  const { bundles, installed, areListsRead, bundlesLoading, bundlesError } = useStore(extensionsStore.state);
  // While the daemon is absent the loading line is held back, even if bundlesLoading is true.
  const isDaemonAbsent = useDaemonAbsence();
  // Grouping goes through both lists, so it isn't repeated when another part of the store changes,
  // such as the open row.
  const { external, builtin } = useMemo(
    () => buildSidebarGroups({ bundles, installed }),
    [bundles, installed],
  );

  // The notice that nothing is installed needs a finished reading without an error, or it would
  // show too early. It looks at external alone and can therefore stand above built-in rows. After
  // a failure the error stays visible during a retry, with its button disabled.
  return (
    <div data-testid="ext-sidebar-list" className="flex min-h-none flex-1 flex-col">
      <div
        data-testid="ext-installed-group"
        className="flex min-h-none flex-1 flex-col gap-micro overflow-y-auto px-card-pad-sm pb-panel"
      >
        <h3 className={groupHeading}>{texts.installedExtensions}</h3>
        {bundlesLoading && !isDaemonAbsent && (
          <LoadingLine className="m-0 justify-start px-card-pad-sm py-0 text-xs">
            {texts.readingInstalled}
          </LoadingLine>
        )}
        {bundlesError && (
          <div
            role="alert"
            className="flex flex-col items-start gap-item-gap px-card-pad-sm text-destructive-text text-xs"
          >
            <p className="max-w-full select-text break-words">{bundlesError}</p>
            <Button
              variant="outline"
              size="xs"
              disabled={bundlesLoading}
              onClick={extensionsStore.reloadExtensions}
            >
              {texts.readAgain}
            </Button>
          </div>
        )}
        {external.length === 0 && areListsRead && !bundlesLoading && !bundlesError && (
          <p className="px-card-pad-sm text-muted-foreground text-xs">{texts.noneInstalled}</p>
        )}
        {external.map((row) => (
          <Row
            key={row.coordinate}
            row={row}
            testid="ext-installed-row"
            // The catalogue knows what the space uses.
            status={areListsRead ? spaceStateOf(row.item, texts) : ''}
            onOpen={onOpen}
          />
        ))}
        {builtin.length > 0 && (
          <>
            <h3 className={`${groupHeading} pt-panel`}>{texts.builtin}</h3>
            {builtin.map((row) => (
              <Row
                key={row.coordinate}
                row={row}
                testid="ext-builtin-row"
                status={texts.builtin}
                onOpen={onOpen}
              />
            ))}
          </>
        )}
      </div>
    </div>
  );
}
