/*
 * Shows the settings of a group in two sections, with a rail to choose between them, a strip for
 * saving and undoing, and an error line. The object from `openGroupSettings` holds the state, and
 * the rail, the strip and the panel each subscribe to its store. The `team` prop flows in through
 * `sync`; changes flow out through the callback given to `open`, which finds the latest
 * `onChanged` in a ref. The sections get the same object, so an edit in one of them shows in the
 * rail and the strip too.
 */
import { useStore } from '@nanostores/react';
import { LoaderCircle, SlidersHorizontal, Undo2, Users, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Agent } from '../../../shared/api/agent_records';
import type { Team } from '../../../shared/api/team_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { ErrorLine, SavedMark } from '../../design/message_lines';
import { useUnsavedWork } from '../../design/use_unsaved_work';
import type { Experts } from '../member_names';
import {
  EnabledBadge,
  GroupDangerZone,
  GroupDutiesSection,
  GroupIdentitySection,
  SharedFolderField,
} from './basic_settings';
import { type GroupSettings, openGroupSettings, restoreTexts } from './group_settings';
import { MemberRoster } from './member_roster';
import { type GroupSettingsSection, nextSettingsSection } from './settings_section';
import { useSettingsTexts } from './settings_texts';

/**
 * The panel hands these on whole to the member roster, which takes four of them. A null `spaceId`
 * is allowed: the panel then uses the team's own.
 */
export interface SettingsTabProps {
  spaceId: string | null;
  team: Team;
  teams: readonly Team[];
  profiles: readonly Agent[];
  profilesLoaded: boolean;
  experts: Experts;
  /** A member is at work. */
  hasActiveRuns: boolean;
  onChanged(team: Team): void;
  onDeleted(teamId: string): void;
  onBackToCanvas(): void;
}

/**
 * The order here is that of the tabs and of the arrow keys. An `id` is also the key of the
 * section's text and the end of its DOM ids, so a new entry needs a text under that name, and a
 * branch in the panel, which shows the roster for whatever is not 'basic'.
 */
const SECTIONS = [
  { id: 'basic', hint: 'basicHint', icon: SlidersHorizontal },
  { id: 'members', hint: 'membersHint', icon: Users },
] as const;

/** The section to which a key leads from another one. */
function findNeighbour(current: GroupSettingsSection, key: string): GroupSettingsSection | undefined {
  const index = SECTIONS.findIndex(({ id }) => id === current);
  const steps: Record<string, number> = {
    ArrowDown: index + 1,
    ArrowRight: index + 1,
    ArrowUp: index - 1,
    ArrowLeft: index - 1,
    Home: 0,
    End: SECTIONS.length - 1,
  };
  // Compared with undefined rather than tested for truth, because 0 is a real target: Home leads
  // there. A key that is not in the table leads nowhere.
  const next = steps[key];
  // Wraps at both ends. Down from the last gives 2 % 2 = 0, the first; up from the first gives -1
  // % 2 = -1, which `at` counts from the end, so it is the last.
  return next === undefined ? undefined : SECTIONS.at(next % SECTIONS.length)?.id;
}

interface SettingsRailProps {
  settings: GroupSettings;
  section: GroupSettingsSection;
  onChoose(section: GroupSettingsSection): void;
}

/**
 * The title, the badge and the count are read from the store, so they follow a change without
 * waiting for the `team` prop. A group counts as enabled unless `enabled` is exactly false.
 */
function SettingsRail({ settings, section, onChoose }: SettingsRailProps) {
  const texts = useSettingsTexts();
  const { server } = useStore(settings.state);
  const tabs = useRef<HTMLDivElement>(null);
  const memberCount = server.members?.length ?? 0;

  // The tabs are one stop for the Tab key, as the chosen one alone has tabIndex 0. The arrows,
  // Home and End are therefore the way to the other one by keyboard.
  function pressKey(event: KeyboardEvent) {
    const next = findNeighbour(section, event.key);
    if (!next) return;
    // These keys would scroll the panel as well. Others have returned by now and keep their usual
    // effect.
    event.preventDefault();
    onChoose(next);
    // Both tab buttons stay in the tree and one with tabIndex -1 can still take the focus from
    // code, so there is no need to wait for the render that `onChoose` brings about.
    tabs.current?.querySelector<HTMLElement>(`#settings-tab-${next}`)?.focus();
  }
  return (
    <nav
      aria-label={texts.navigation}
      className="top-0 flex shrink-0 @3xl:sticky @3xl:w-settings-nav-rail flex-col gap-panel @3xl:self-start"
    >
      <div data-testid="settings-group-summary" className="flex flex-col gap-item-gap-sm px-item-gap">
        <span title={server.title} className="truncate font-semibold text-sm">
          {server.title}
        </span>
        <span className="flex gap-item-gap-sm">
          <EnabledBadge isEnabled={server.enabled !== false} testid="settings-rail-status" />
          <Badge variant="outline" size="2xs" testid="settings-rail-member-count">
            {texts.memberCount(memberCount)}
          </Badge>
        </span>
      </div>
      <div
        ref={tabs}
        role="tablist"
        aria-orientation="vertical"
        aria-label={texts.sections}
        className="flex gap-micro @3xl:flex-col"
        onKeyDown={pressKey}
      >
        {SECTIONS.map(({ id, icon: Icon }) => (
          <button
            key={id}
            type="button"
            role="tab"
            id={`settings-tab-${id}`}
            data-testid={`settings-nav-${id}`}
            aria-controls={`settings-tabpanel-${id}`}
            aria-selected={section === id}
            tabIndex={section === id ? 0 : -1}
            onClick={() => onChoose(id)}
            className="flex h-control-md items-center gap-item-gap rounded-md px-item-gap text-muted-foreground text-sm outline-none transition-colors hover:bg-muted/half hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-selected:bg-accent-soft aria-selected:font-medium aria-selected:text-accent-foreground"
          >
            <Icon aria-hidden className="size-icon-sm shrink-0" />
            {texts[id]}
            {id === 'members' && <span className="ml-auto text-xs tabular-nums">{memberCount}</span>}
          </button>
        ))}
      </div>
    </nav>
  );
}

/**
 * The spinner and the saved mark exclude each other, but the undo button stays through both for as
 * long as there is a `lastUndo`. With a saved message beside it the button says just undo; without
 * one it names the change.
 */
function StatusStrip({ settings }: { settings: GroupSettings }) {
  const texts = useSettingsTexts();
  const { busyKey, savedMessage, lastUndo } = useStore(settings.state);
  const isBusy = busyKey !== null;
  return (
    <div
      data-testid="settings-status-strip"
      className="ml-auto flex h-icon-container-sm shrink-0 items-center gap-item-gap text-muted-foreground text-xs"
    >
      {isBusy && (
        <span role="status" data-testid="settings-saving-status" className="flex items-center gap-stack">
          <LoaderCircle aria-hidden className="size-icon-2xs animate-spin" />
          {texts.saving}
        </span>
      )}
      {!isBusy && savedMessage && <SavedMark testid="settings-saved-status">{savedMessage}</SavedMark>}
      {lastUndo && (
        <Button
          variant={savedMessage ? 'outline' : 'ghost'}
          size="xs"
          testid="settings-undo-btn"
          // It keeps the keyboard, which the field that is being saved may just have handed on.
          aria-disabled={isBusy}
          aria-busy={isBusy}
          aria-label={texts.undoLabel(lastUndo.label)}
          // Leaving a field saves it, and that would be the last change then. So it is saved afterwards.
          onMouseDown={(event) => event.preventDefault()}
          // By itself a held key presses when it is let go, or again and again, and the button may name another change then.
          onKeyDown={(event) => {
            // Other keys pass untouched, so Tab still leaves the button.
            if (event.key !== ' ' && event.key !== 'Enter') return;
            event.preventDefault();
            // The click goes through `onClick` like one from the mouse, so the busy check holds
            // for it too. Its `detail` is 0 and never passes for the second of a double click.
            if (!event.repeat) event.currentTarget.click();
          }}
          // The second click of a double one would take back what the first has just saved.
          onClick={async ({ detail }) => {
            // `aria-disabled` does not stop a click, hence the busy check. The undo has to finish
            // before the flush: with saved duties and a half-typed title, the duties go back first
            // and the title is saved after that. The other way round, the title would be what is
            // taken back. If the undo reports no success, nothing is flushed.
            if (!isBusy && detail < 2 && (await settings.undoLastChange())) settings.flushPendingMetadata();
          }}
        >
          <Undo2 aria-hidden />
          {savedMessage ? texts.undo : texts.undoChange(lastUndo.label)}
        </Button>
      )}
    </div>
  );
}

/** The settings of a project group; each change is saved as soon as it is confirmed. */
export function ProjectGroupSettingsPanel(props: SettingsTabProps) {
  const { team, onChanged, hasActiveRuns, onDeleted } = props;
  const texts = useSettingsTexts();
  // The effects below depend on this object: they run again when another one comes back, closing
  // the old settings before the new are opened.
  const settings = openGroupSettings(props.spaceId ?? team.spaceId ?? '', team);
  const { error } = useStore(settings.state);
  // Read once, at the first render, to open the section that was asked for elsewhere. The effect
  // below resets the request, which no longer moves this state.
  const [section, setSection] = useState(() => nextSettingsSection.get());
  // Lets the callback given to `open` reach the current `onChanged`. With the function itself
  // among the dependencies, a new one from the parent would close and reopen the settings.
  const listener = useRef(onChanged);
  // Leaving the panel saves its texts; only the end of the page would come too soon for that.
  useUnsavedWork({ area: 'window', getName: () => texts.panel, hasChanges: settings.hasChanges });

  // Without a dependency list this runs after each render, and as a layout effect it comes before
  // the effect that opens the settings.
  useLayoutEffect(() => {
    listener.current = onChanged;
  });
  // Only what is new: the page's copy may still be the one from before the last save.
  useLayoutEffect(() => settings.sync(team), [settings, team]);
  useEffect(() => {
    // A button that leads here from another tab is out of sight now.
    handFocusTo(nextSettingsSection.get() === 'members' ? 'members-add-btn' : 'settings-nav-basic');
    // The request holds for one opening, so a later one starts with the basic section. It must be
    // reset after the line above, which still reads it to choose the focus.
    nextSettingsSection.set('basic');
    settings.open((changed) => listener.current(changed));
    restoreTexts(settings);
    // Runs when the panel goes away or gets another settings object.
    return settings.close;
  }, [settings]);

  // Serves clicks and keys alike. Choosing the section that is already shown neither saves nor
  // redraws.
  function choose(next: GroupSettingsSection) {
    if (next === section) return;
    // Texts still being typed are passed on for saving before the switch takes the basic fields
    // out of the tree.
    settings.flushPendingMetadata();
    setSection(next);
  }
  // The chosen section alone is in the tree. Its id and label are built from the same pattern as
  // in `SettingsRail`, and the two must stay alike for a tab to point at its panel. The strip and
  // the error line lie outside it and outlive a switch.
  return (
    <section
      aria-label={texts.panel}
      data-testid="project-group-settings-panel"
      className="@container scrollbar-gutter-stable h-full min-h-none overflow-y-auto px-layout-pad py-panel"
    >
      <div className="mx-auto flex max-w-agent-content @3xl:flex-row flex-col gap-section">
        <SettingsRail settings={settings} section={section} onChoose={choose} />
        <div className="flex min-w-none flex-1 flex-col gap-card-gap">
          <header className="flex items-start gap-panel">
            <div className="flex min-w-none flex-col gap-stack">
              {/* The members' card says it again. */}
              <h2 className={section === 'members' ? 'sr-only' : 'font-semibold text-base'}>
                {texts[section]}
              </h2>
              <p className="text-muted-foreground text-xs leading-relaxed">
                {section === 'basic' ? texts.basicHint : texts.membersHint}
              </p>
            </div>
            <StatusStrip settings={settings} />
          </header>
          {error && (
            <ErrorLine testid="settings-error-banner">
              <span className="min-w-none flex-1">{error.text}</span>
              <Button
                variant="destructive-ghost"
                size="icon-xs"
                className="-my-stack"
                testid="settings-error-dismiss"
                aria-label={texts.closeError}
                onClick={settings.clearErrors}
              >
                <X aria-hidden />
              </Button>
            </ErrorLine>
          )}
          <div
            role="tabpanel"
            id={`settings-tabpanel-${section}`}
            aria-labelledby={`settings-tab-${section}`}
            className="flex flex-col gap-card-gap"
          >
            {section === 'basic' ? (
              <>
                <GroupIdentitySection settings={settings} />
                <GroupDutiesSection settings={settings} />
                <SharedFolderField settings={settings} />
                <GroupDangerZone settings={settings} hasActiveRuns={hasActiveRuns} onDeleted={onDeleted} />
              </>
            ) : (
              <MemberRoster {...props} settings={settings} />
            )}
          </div>
        </div>
      </div>
    </section>
  );
}
