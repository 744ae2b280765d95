/*
 * Shows the application's menu inside the window and passes the chosen command to the host. A
 * place in the shared store asks for the menu; its entries are then fetched, and only their
 * arrival opens it. A choice is merely noted at first and sent when the menu has closed and the
 * focus is back where it was, since editing commands act on the focused field. The About entry is
 * the exception: it opens a dialog here and sends nothing.
 */
import { useStore } from '@nanostores/react';
import { useEffect, useRef, useState } from 'react';
import type { ApplicationMenuEntry, MenuChoice } from '../../shared/api/window_records';
import { getBridge } from '../data/bridge_access';
import { chooseMenuItem, getApplicationMenu, getWindowConfig } from '../data/window_operations';
import { BrandLogo } from '../design/brand_logo';
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '../design/dialog';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuTrigger,
} from '../design/dropdown_menu';
import { toastError } from '../design/notify';
import {
  applicationMenuPlace,
  closeApplicationMenu,
  toggleApplicationMenu,
} from '../navigation/application_menu';
import { useShellTexts } from '../navigation/shell_texts';
import { installMenuKeys } from './menu_keys';

interface EntriesProps {
  entries: readonly ApplicationMenuEntry[];
  /**
   * Positions of the submenus that lead to these entries; empty at the top level.
   */
  path: readonly number[];
  onChoose(choice: MenuChoice, isAbout: boolean): void;
}

function Entries({ entries, path, onChoose }: EntriesProps) {
  return entries.map((entry, index) => {
    // The index counts separators too, so it matches the host's own list: the third entry in the
    // second top-level submenu has the path [1, 2] and the key '1,2'.
    const place = [...path, index];
    const key = place.join();
    if (entry.kind === 'separator') return <DropdownMenuSeparator key={key} />;
    if (entry.kind === 'submenu') {
      return (
        <DropdownMenuSub key={key} label={entry.label}>
          <Entries entries={entry.items} path={place} onChoose={onChoose} />
        </DropdownMenuSub>
      );
    }
    const { label, keys, isAbout = false } = entry;
    return (
      <DropdownMenuItem key={key} onSelect={() => onChoose({ path: place, label }, isAbout)}>
        <span className="min-w-0 flex-1 truncate">{label}</span>
        {keys && <kbd className="pl-panel font-sans text-muted-foreground text-xs">{keys}</kbd>}
      </DropdownMenuItem>
    );
  });
}

function AboutDialog({ label, onClose }: { label: string; onClose(): void }) {
  const texts = useShellTexts();
  const [version, setVersion] = useState('');
  useEffect(() => {
    // Until the answer comes, or if it fails or names no version, the description stays empty and
    // the dialog still opens.
    getWindowConfig().then((config) => setVersion(config?.appVersion ?? ''), toastError);
  }, []);
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent testid="about-dialog" className="max-w-sm items-center text-center">
        <BrandLogo withTile className="mx-auto size-hero rounded-md" />
        <DialogTitle>{label}</DialogTitle>
        <DialogDescription>{version && `${texts.version} ${version}`}</DialogDescription>
      </DialogContent>
    </Dialog>
  );
}

/** The application's menu, for which no bar of the system has room: by its button, Alt or F10. */
export function ApplicationMenu() {
  const place = useStore(applicationMenuPlace);
  // Null means closed. An empty list would still count as open.
  const [entries, setEntries] = useState<ApplicationMenuEntry[] | null>(null);
  const [aboutLabel, setAboutLabel] = useState<string | null>(null);
  const focusedBefore = useRef<Element>(null);
  // Kept in a ref because it has to last from the selection to the end of closing and draws
  // nothing.
  const choice = useRef<MenuChoice>(null);

  useEffect(() => {
    const bridge = getBridge();
    if (!bridge) return undefined;
    // The result is handed to the effect as its cleanup, so the key handling ends with the
    // component.
    return installMenuKeys(window, toggleApplicationMenu, bridge.platform === 'macos');
  }, []);

  useEffect(() => {
    if (!place) {
      // Clearing the place is what closes the menu, whoever does it; the focus handling below runs
      // after that.
      setEntries(null);
      return;
    }
    // Has to be read before the entries arrive, because the open menu takes the focus itself.
    focusedBefore.current = document.activeElement;
    getApplicationMenu().then((menu) => {
      // The menu may have been closed or asked for elsewhere during the fetch. The place is
      // compared by identity, so a late answer to an old request is dropped.
      if (applicationMenuPlace.get() === place) setEntries(menu);
    }, toastError);
  }, [place]);

  return (
    <>
      <DropdownMenu open={entries !== null} onOpenChange={(isOpen) => !isOpen && closeApplicationMenu()}>
        <DropdownMenuTrigger
          child={({ props }) => (
            <span {...props} aria-hidden tabIndex={-1} className="fixed" style={place ?? undefined} />
          )}
        />
        <DropdownMenuContent
          testid="application-menu"
          align="start"
          sideOffset={2}
          onCloseAutoFocus={(event) => {
            // By default the focus would return to the trigger, which here is only an invisible
            // anchor at the menu's place.
            event.preventDefault();
            // The commands for texts are for the field in which the user was. What he has pressed meanwhile keeps the focus.
            const isFocusFree = document.activeElement === document.body;
            // The body has the focus when nothing else took it. The command below is sent after
            // this line, so that copying or pasting finds its field focused again.
            if (isFocusFree && focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus();
            const chosen = choice.current;
            // Emptied before sending, or closing the menu next time without a choice would repeat
            // this command.
            choice.current = null;
            if (chosen) chooseMenuItem(chosen).catch(toastError);
          }}
        >
          <Entries
            entries={entries ?? []}
            path={[]}
            onChoose={(chosen, isAbout) => {
              // The dialog takes its title from the entry's label. Since nothing is noted in the
              // ref, closing the menu sends no command.
              if (isAbout) setAboutLabel(chosen.label);
              else choice.current = chosen;
            }}
          />
        </DropdownMenuContent>
      </DropdownMenu>
      {aboutLabel !== null && <AboutDialog label={aboutLabel} onClose={() => setAboutLabel(null)} />}
    </>
  );
}
