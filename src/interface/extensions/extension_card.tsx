/*
 * Shows one extension in brief: its words, badges, coordinate, capability counts and buttons.
 * Everything is derived from the bundle and the installed list on each render, and the card keeps
 * no state of its own. Opening the details goes through `extensionsStore`, while changes are left
 * to `ExtensionButtons`, which reads the installed list from the store and not from the props
 * here.
 */
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { Button } from '../design/button';
import { useInLocale } from '../texts/bilingual_text';
import { formatBytes } from '../texts/formats';
import { capabilityLabels } from './capability_labels';
import { capabilityCounts } from './declared_capabilities';
import { ExtensionBadges } from './extension_badges';
import { describeBundle, isBundleInstalled, knownCoordinateOf } from './extension_bundle';
import { ExtensionButtons } from './extension_buttons';
import { ExtensionGlyph } from './extension_glyph';
import { useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';

interface ExtensionCardProps {
  bundle: ExtensionBundle;
  /**
   * Should be the same list that the store holds, or the badges could contradict the buttons.
   */
  installed: readonly InstalledExtensionDto[];
}

/** One extension of the catalogue. */
export function ExtensionCard({ bundle, installed }: ExtensionCardProps) {
  const texts = useExtensionTexts();
  const inLocale = useInLocale();
  const { bundleId } = bundle;
  // The name also labels the article and the details button, which would otherwise sound alike on
  // all cards. An empty description is replaced by a standard text further down.
  const { name, description } = describeBundle(bundle);
  const isInstalled = isBundleInstalled(bundle, installed);
  // Names the installed version where there is one, and serves both as the visible line and as the
  // key for `openBundle`. For a bundle with version 2 of which 1 is installed, the details open
  // for 1.
  const coordinate = knownCoordinateOf(bundle);
  // `improveBundle` turns a size of 0 into undefined. An empty result here leaves out the
  // separating dot together with the size.
  const size = formatBytes(bundle.archiveSize);

  return (
    <article
      data-testid={`marketplace-card-${bundleId}`}
      aria-label={name}
      className="flex min-w-none flex-col gap-card-gap rounded-xl border border-border-subtle bg-card p-panel shadow-sm transition-colors hover:border-accent-border"
    >
      <header className="flex items-start gap-card-gap">
        <ExtensionGlyph icon={bundle.icon} />
        <div className="flex min-w-none flex-1 flex-col gap-micro">
          <div className="flex flex-wrap items-center gap-control-tight">
            <h2 className="mr-stack font-semibold text-base">{name}</h2>
            <ExtensionBadges
              bundle={bundle}
              installed={installed}
              isInstalled={isInstalled}
              testIdOf={(badge) => `${badge === 'builtin' ? 'builtin-enabled' : badge}-badge-${bundleId}`}
            />
          </div>
          <p title={coordinate} className="truncate font-mono text-2xs text-muted-foreground">
            {coordinate}
            {size && ` · ${size}`}
          </p>
        </div>
      </header>
      <p className="line-clamp-3 break-words text-muted-foreground text-sm">
        {description || texts.noDescription}
      </p>
      <ul className="flex flex-wrap gap-item-gap-xs">
        {capabilityCounts(bundle).map(({ id, count }) => (
          <li
            key={id}
            className="rounded-sm bg-muted/half px-control-tight py-micro text-2xs text-muted-foreground tabular-nums"
          >
            {inLocale(capabilityLabels[id])} {count}
          </li>
        ))}
      </ul>
      <footer className="mt-auto flex flex-wrap items-center gap-item-gap pt-stack">
        <Button
          variant="outline"
          size="sm"
          testid={`view-bundle-${bundleId}`}
          aria-label={`${texts.showDetails}: ${name}`}
          onClick={() => extensionsStore.openBundle(coordinate)}
        >
          {texts.showDetails}
        </Button>
        <ExtensionButtons bundle={bundle} removeText={texts.remove} />
      </footer>
    </article>
  );
}
