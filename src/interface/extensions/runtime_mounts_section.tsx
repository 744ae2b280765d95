/*
 * Renders what a space has mounted of an extension beyond its manifest, grouped by capability. The
 * section settles on one thing to show, be it a note, the loading state, a failure or the groups,
 * and a group lays out its entries as cards. Loading, error and skill texts all come from the one
 * mounts store, which the section and the skill bodies each subscribe to themselves.
 */
import { useStore } from '@nanostores/react';
import type { ReactNode } from 'react';
import { Button } from '../design/button';
import { useInLocale } from '../texts/bilingual_text';
import { CapabilityEntryCard } from './capability_entry_card';
import { capabilityLabels } from './capability_labels';
import type { ExtensionCapabilityGroup, ExtensionCapabilitySummary } from './capability_summary';
import type { ExtensionMounts } from './extension_mounts';
import { useExtensionTexts } from './extension_texts';
import { LoadErrorPanel, LoadingPlaceholder } from './load_states';

/**
 * No entry in skillBodies means that the text hasn't been asked for, and then only the read button
 * shows. While it loads there is no button, so a second click can't start another read; after an
 * error the button is back and calls loadSkillBody again.
 */
function SkillBody({ mounts, skillId }: { mounts: ExtensionMounts; skillId: string }) {
  const texts = useExtensionTexts();
  const body = useStore(mounts.state).skillBodies[skillId];
  if (body?.phase === 'loading') {
    return (
      <p role="status" className="text-muted-foreground text-xs">
        {texts.readingSkill}
      </p>
    );
  }
  const isShown = body?.phase === 'ready';
  return (
    <>
      {isShown && (
        <pre className="max-h-tool-output select-text overflow-auto whitespace-pre-wrap break-words rounded-md bg-code-background p-card-pad-sm font-mono text-2xs">
          {body.content}
        </pre>
      )}
      {body?.phase === 'error' && (
        <p role="alert" className="select-text text-destructive-text text-xs">
          {body.error}
        </p>
      )}
      <Button
        variant="outline"
        size="xs"
        className="self-start"
        onClick={() => (isShown ? mounts.hideSkillBody(skillId) : mounts.loadSkillBody(skillId))}
      >
        {isShown ? texts.hideSkill : texts.readSkill}
      </Button>
    </>
  );
}

/**
 * Only skills get a body to read and only tools the note about a missing schema; entries of other
 * groups are bare cards. The entry's id doubles as the skill id to load.
 */
function UndeclaredGroup({ group, mounts }: { group: ExtensionCapabilityGroup; mounts: ExtensionMounts }) {
  const texts = useExtensionTexts();
  const label = useInLocale()(capabilityLabels[group.id]);
  return (
    <div data-testid={`extension-runtime-${group.id}`} className="flex flex-col gap-item-gap">
      <h4 className="font-medium text-muted-foreground text-xs">
        {label} · {group.entries.length}
      </h4>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] items-start gap-item-gap">
        {group.entries.map((entry) => (
          <CapabilityEntryCard key={entry.id} entry={entry} fallbackName={label}>
            {group.id === 'skill' && <SkillBody mounts={mounts} skillId={entry.id} />}
            {group.id === 'tool' && !entry.parametersSchema && (
              <p className="text-muted-foreground text-xs">{texts.noSchema}</p>
            )}
          </CapabilityEntryCard>
        ))}
      </ul>
    </div>
  );
}

interface RuntimeMountsSectionProps {
  mounts: ExtensionMounts;
  summary: ExtensionCapabilitySummary;
  isSelected: boolean;
  hasSpace: boolean;
  /** Names the version and the space whose mounts are shown. */
  mountScope: string;
  onRetry(): void;
}

/** The capabilities that the space has mounted of an installed extension beyond its manifest. */
export function RuntimeMountsSection({
  mounts,
  summary,
  isSelected,
  hasSpace,
  mountScope,
  onRetry,
}: RuntimeMountsSectionProps) {
  const texts = useExtensionTexts();
  const { isLoading, error } = useStore(mounts.state);
  const note = (text: string) => <p className="text-muted-foreground text-sm">{text}</p>;

  // The order matters: without the selected version or a space there are no mounts to speak of, so
  // these cases come before the state of the read. Loading beats an error left from an earlier
  // try, and an empty runtimeOnly means that nothing is undeclared only once reading has ended
  // without an error.
  function describe(): ReactNode {
    if (!isSelected) return note(texts.mountsOfOtherVersion);
    if (!hasSpace) return note(texts.noSpaceForMounts);
    if (isLoading) return <LoadingPlaceholder message={texts.readingMounts} />;
    if (error) return <LoadErrorPanel title={texts.mountsFailed} message={error} onRetry={onRetry} />;
    if (summary.runtimeOnly.length === 0) return note(texts.nothingUndeclared);
    return (
      <>
        <p className="text-muted-foreground text-xs">{texts.undeclaredHint}</p>
        {summary.runtimeOnly.map((group) => (
          <UndeclaredGroup key={group.id} group={group} mounts={mounts} />
        ))}
      </>
    );
  }
  // The number comes from mountedCount and not from the groups below, so a count of 3 with an
  // empty runtimeOnly shows '· 3' above the note. For a version that isn't selected it is left
  // out.
  return (
    <section
      data-testid="extension-runtime-mounts"
      data-mount-scope={mountScope}
      className="flex flex-col gap-card-gap"
    >
      <h3 className="font-semibold text-sm">
        {texts.runtimeMounts}
        {isSelected && ` · ${summary.mountedCount}`}
      </h3>
      {describe()}
    </section>
  );
}
