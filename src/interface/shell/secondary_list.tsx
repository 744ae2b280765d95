/*
 * Draws the column beside the rail for the assets and plugins sections, and nothing for the
 * others. Heading and content follow the marked section, not the route. The asset categories keep
 * their selection to themselves, while the plugin list comes from the shell's parts and navigates
 * when something is opened.
 */
import { useStore } from '@nanostores/react';
import { useState } from 'react';
import { useShellTexts } from '../navigation/shell_texts';
import type { Shell } from './shell';

/**
 * Each id is also the key of its label in the shell texts and the end of its test id, so a new
 * category needs a text of the same name.
 */
const ASSET_CATEGORIES = ['recent', 'documents', 'data', 'images', 'other'] as const;

function AssetCategories() {
  const texts = useShellTexts();
  // Held here alone, so the choice changes nothing but the mark, and it is back at 'recent' once
  // the user has been in another section.
  const [selected, setSelected] = useState<(typeof ASSET_CATEGORIES)[number]>('recent');
  return (
    <div
      data-testid="nav-assets-categories"
      className="flex min-h-0 flex-1 flex-col gap-micro overflow-y-auto px-card-pad-sm"
    >
      {ASSET_CATEGORIES.map((id) => (
        <button
          key={id}
          type="button"
          data-testid={`nav-assets-category-${id}`}
          aria-current={id === selected ? 'true' : undefined}
          onClick={() => setSelected(id)}
          className="h-control-sm shrink-0 truncate rounded-md px-card-pad-sm text-left text-muted-foreground text-sm transition-colors hover:bg-muted/emphasis hover:text-foreground aria-[current]:bg-accent-soft aria-[current]:font-medium aria-[current]:text-accent-foreground"
        >
          {texts[id]}
        </button>
      ))}
    </div>
  );
}

/** The list that two sections have beside the rail. While it is out of sight, the keyboard passes it by. */
export function SecondaryList({ shell, isShown }: { shell: Shell; isShown: boolean }) {
  const texts = useShellTexts();
  const section = useStore(shell.railSection);
  const parts = useStore(shell.parts);
  // Has to stay below the hooks: React needs the same hooks in the same order on each drawing,
  // whatever the section.
  if (section !== 'assets' && section !== 'plugins') return null;
  // A list out of sight stays mounted, so the selected category outlasts hiding; inert also keeps
  // the pointer and assistive technology away from it. While the parts are absent, the plugins
  // section shows its heading alone.
  return (
    <div
      data-testid="nav-secondary-list"
      inert={!isShown}
      className="flex h-full w-sidebar-secondary shrink-0 select-none flex-col border-border-subtle border-l pt-header-h"
    >
      <div
        data-desktop-drag
        className="flex h-header-h shrink-0 items-center justify-between gap-item-gap px-panel"
      >
        <h2 className="truncate font-semibold text-sm">
          {section === 'assets' ? texts.assets : texts.plugins}
        </h2>
        <span data-desktop-no-drag className="flex min-w-none items-center gap-stack">
          {parts && <parts.Badges />}
        </span>
      </div>
      {section === 'assets' && <AssetCategories />}
      {section === 'plugins' && parts && (
        <parts.extensionList.SideList onOpen={() => shell.navigateToRoute('extensions')} />
      )}
    </div>
  );
}
