/*
 * Renders the detail view of one extension: a header with its name, badges and actions, then the
 * capabilities it declares by group, then what the active space has mounted of it. The lists come
 * from extensionsStore and the last action's outcome from extensionActions, while each
 * ExtensionDetail owns a mounts store that an effect fills or clears. The summary joins the item's
 * declarations with those mounts and feeds the caption, the groups and RuntimeMountsSection.
 */
import { useStore } from '@nanostores/react';
import { computed } from 'nanostores';
import { useEffect, useMemo, useState } from 'react';
import type { ExtensionBundle } from '../../shared/api/extension_records';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { workspaceStore } from '../stores/workspace_store';
import { useInLocale } from '../texts/bilingual_text';
import { formatBytes } from '../texts/formats';
import { CapabilityEntryCard } from './capability_entry_card';
import { capabilityLabels } from './capability_labels';
import {
  type ExtensionCapabilityGroup,
  type ExtensionCapabilitySummary,
  summarizeExtensionCapabilities,
} from './capability_summary';
import { capabilityCounts } from './declared_capabilities';
import { extensionActions } from './extension_actions';
import { ExtensionBadges } from './extension_badges';
import { describeBundle, isBundleInstalled, knownCoordinateOf } from './extension_bundle';
import { ExtensionButtons } from './extension_buttons';
import { ExtensionGlyph } from './extension_glyph';
import type { ExtensionSelection } from './extension_lists';
import { createSpaceExtensionMounts } from './extension_mounts';
import { ExtensionOutcomeLine } from './extension_outcome';
import { type ExtensionTexts, useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';
import { RuntimeMountsSection } from './runtime_mounts_section';

/**
 * Narrows the workspace to one value, so the view renders anew when the active space changes and
 * not on other changes of the workspace.
 */
const activeSpaceId = computed(workspaceStore.state, (state) => state.activeSpaceId);

/**
 * Chooses between four captions: by origin for an extension that isn't installed, by selection for
 * one that is.
 */
function captionOf(
  { selected, remoteArchiveUrl }: ExtensionBundle,
  isInstalled: boolean,
  { declaredCount, mountedCount, uniqueCount }: ExtensionCapabilitySummary,
  texts: ExtensionTexts,
): string {
  // Installation is decided before selection, so a bundle that isn't installed is described by its
  // origin even if its record has selected set.
  if (!isInstalled) return remoteArchiveUrl ? texts.remoteCaption : texts.localCaption;
  // With 5 declared, 4 mounted and 6 unique, a selected version reports all three numbers and an
  // unselected one just the 5, as mounts are loaded for a selected version alone.
  return selected
    ? texts.selectedCaption(declaredCount, mountedCount, uniqueCount)
    : texts.unselectedCaption(declaredCount);
}

/** Whether the space uses the installed version, and the way to make it do so. */
function VersionChoice({ item }: { item: ExtensionBundle }) {
  const texts = useExtensionTexts();
  // An action that runs for another extension disables the button too, because running isn't
  // compared with this item.
  const { running } = useStore(extensionActions.state);
  // Without a version there is nothing to select: the button is disabled, and the click handler
  // checks once more, so that selectVersion isn't called with an empty one.
  const { selected, selectionError, version } = item;
  return (
    <div className="flex flex-wrap items-center justify-between gap-item-gap rounded-lg bg-muted/subtle px-card-compact py-card-pad-sm">
      <div className="flex min-w-none flex-col gap-micro text-sm">
        <span>{selected ? texts.versionSelected : texts.versionNotSelected}</span>
        {selectionError && (
          <span role="alert" className="text-warning-foreground-aa text-xs">
            {selectionError}
          </span>
        )}
      </div>
      <Button
        variant="outline"
        size="sm"
        disabled={running !== null || selected === true || !version}
        onClick={() => version && extensionActions.selectVersion(item, version)}
      >
        {texts.selectVersion}
      </Button>
    </div>
  );
}

/**
 * The index in the key keeps entries apart even if two share an id. Fallback names count from 1,
 * so the third entry under the label "Skills" is called "Skills 3".
 */
function DeclaredGroup({ group }: { group: ExtensionCapabilityGroup }) {
  const label = useInLocale()(capabilityLabels[group.id]);
  return (
    <section data-testid={`extension-capabilities-${group.id}`} className="flex flex-col gap-card-gap">
      <h3 className="font-semibold text-sm">
        {label} · {group.entries.length}
      </h3>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] items-start gap-item-gap">
        {group.entries.map((entry, index) => (
          <CapabilityEntryCard
            key={`${entry.id}#${index}`}
            entry={entry}
            fallbackName={`${label} ${index + 1}`}
          />
        ))}
      </ul>
    </section>
  );
}

/** One extension: what it declares, what the space has of it, and what can be done with it. */
export function ExtensionDetail({ item, source }: ExtensionSelection) {
  // All hooks run before the markup and without conditions, as React needs the same order of hooks
  // on each render.
  const texts = useExtensionTexts();
  const inLocale = useInLocale();
  // Only the catalogue knows what an extension declares, and what the space uses.
  const { installed, areListsRead } = useStore(extensionsStore.state);
  // The outcome is shared by all extensions. It is shown here just when its subject is this
  // bundleId, so the result of an action on another one stays out of this view.
  const { outcome } = useStore(extensionActions.state);
  const spaceId = useStore(activeSpaceId);
  // The factory is passed, not called, so React runs it for the first render and keeps that store.
  // A new store on each render would lose the loaded mounts.
  const [mounts] = useState(createSpaceExtensionMounts);
  const { mounts: mounted } = useStore(mounts.state);
  const [retries, setRetries] = useState(0);

  const { bundleId, remoteArchiveUrl } = item;
  // An item that came from the installed list counts as installed without a lookup; for others the
  // installed list decides.
  const isInstalled = source === 'installed' || isBundleInstalled(item, installed);
  // The strict comparison turns a missing selected into false, and a bundle that isn't installed
  // is never taken as selected.
  const isSelected = isInstalled && item.selected === true;
  const coordinate = knownCoordinateOf(item);
  const { name, description } = describeBundle(item);
  const size = formatBytes(item.archiveSize);
  // These counts can exist while summary.declared is empty. The view then shows the remote
  // overview instead of saying that nothing is declared.
  const counts = capabilityCounts(item);
  // The mounts start out empty, so the first summary covers the declarations alone and is computed
  // again when a load has answered.
  const summary = useMemo(() => summarizeExtensionCapabilities(item, mounted), [item, mounted]);

  // Another version has other mounts.
  const mountScope = `${coordinate}|${spaceId ?? ''}|${retries}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the scope says when to read anew.
  useEffect(() => {
    // Both calls reset the store at once, so mounts of the former version or space don't linger.
    // Clearing also drops the answer of a load that is still under way.
    if (isSelected && spaceId) mounts.load(bundleId, spaceId);
    else mounts.clear();
  }, [mounts, isSelected, spaceId, bundleId, mountScope]);

  // The header and the declared groups show at once. The caption, the version choice, the notice
  // of no declarations and the mounts wait for areListsRead, since before that an installed
  // extension could pass for one that isn't.
  return (
    <article
      data-testid="extension-detail"
      data-extension-source={isInstalled ? 'installed' : 'explore'}
      className="flex flex-col gap-section-gap"
    >
      <header className="flex flex-col gap-card-gap rounded-xl border border-border-subtle bg-card p-panel shadow-sm">
        <div className="flex flex-wrap items-start gap-card-gap">
          <ExtensionGlyph icon={item.icon} />
          <div className="flex min-w-preset flex-1 flex-col gap-stack">
            <div className="flex flex-wrap items-center gap-control-tight">
              <h2 className="mr-stack font-semibold text-lg">{name}</h2>
              <ExtensionBadges
                bundle={item}
                installed={installed}
                isInstalled={isInstalled}
                testIdOf={(badge) => `extension-detail-${badge}-badge`}
              />
            </div>
            <p className="select-text break-all font-mono text-2xs text-muted-foreground">
              {coordinate}
              {size && ` · ${size}`}
              {remoteArchiveUrl && ` · ${texts.remoteRegistry}`}
            </p>
          </div>
          <div className="flex shrink-0 flex-wrap gap-item-gap">
            <ExtensionButtons
              bundle={item}
              removeText={texts.removeVersion}
              onRemoved={extensionsStore.closeBundle}
            />
          </div>
        </div>
        <p className="select-text break-words text-sm">{description || texts.noDescription}</p>
        {counts.length > 0 && (
          <div data-testid="extension-detail-capability-badges" className="flex flex-wrap gap-item-gap-xs">
            {counts.map(({ id, count }) => (
              <Badge key={id} variant="outline" size="2xs" testid={`extension-detail-badge-${id}`}>
                {inLocale(capabilityLabels[id])} · {count}
              </Badge>
            ))}
          </div>
        )}
        {areListsRead && (
          <p className="text-muted-foreground text-xs">{captionOf(item, isInstalled, summary, texts)}</p>
        )}
        {areListsRead && isInstalled && <VersionChoice item={item} />}
        {outcome?.subject === bundleId && <ExtensionOutcomeLine {...outcome} />}
      </header>
      {summary.declared.map((group) => (
        <DeclaredGroup key={group.id} group={group} />
      ))}
      {areListsRead && summary.declared.length === 0 && (
        <section data-testid="extension-capabilities-summary" className="flex flex-col gap-stack">
          {counts.length > 0 && <h3 className="font-semibold text-sm">{texts.remoteOverview}</h3>}
          <p className="text-muted-foreground text-sm">
            {counts.length > 0 ? texts.remoteOverviewHint : texts.declaresNothing}
          </p>
        </section>
      )}
      {areListsRead && isInstalled && (
        <RuntimeMountsSection
          mounts={mounts}
          summary={summary}
          isSelected={isSelected}
          hasSpace={spaceId !== null}
          mountScope={mountScope}
          onRetry={() => setRetries(retries + 1)}
        />
      )}
    </article>
  );
}
