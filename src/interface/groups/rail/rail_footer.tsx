/*
 * Draws the bar with the filter buttons and the menu for adding things. It keeps no choice of its
 * own: a click hands the filter to the controller, and the pressed button is read back from the
 * controller's store, so the two cannot drift apart. The menu opens the controller's editor for a
 * schedule or a connector, while members go through a callback from the parent. The test ids of
 * the filter buttons are also how the remove dialog finds the button that takes the focus.
 */
import { useStore } from '@nanostores/react';
import { Clock, Flag, type LucideIcon, Plus, Users, Webhook } from 'lucide-react';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { IconButton } from '../../design/icon_button';
import type { RailController, RailFilter } from './rail_controller';
import { useRailTexts } from './rail_texts';

/**
 * The button for 'all' is not in this table, since it shows a word where these show an icon. The
 * singular goes to the controller, the plural is the key of the text. That text becomes the
 * aria-label and the title, because an icon hidden from screen readers would leave the button
 * without a name.
 */
const FILTERS: readonly {
  filter: RailFilter;
  text: 'goals' | 'schedules' | 'connectors' | 'members';
  icon: LucideIcon;
}[] = [
  { filter: 'goal', text: 'goals', icon: Flag },
  { filter: 'schedule', text: 'schedules', icon: Clock },
  { filter: 'connector', text: 'connectors', icon: Webhook },
  { filter: 'member', text: 'members', icon: Users },
];

/**
 * Shared by the word button and the icon buttons. The pressed look hangs on aria-pressed, so a
 * button that lost the attribute would also lose its highlight.
 */
const filterClass =
  'flex h-control-xs min-w-control-xs items-center justify-center rounded-md px-stack text-muted-foreground text-xs outline-none transition-colors hover:bg-muted/half hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-muted aria-pressed:text-foreground';

/**
 * The value ends up in data-testid, and the remove dialog builds its selector with the same
 * function: 'goal' gives project-rail-filter-goal. Change the form here and both follow.
 */
export const filterButtonId = (filter: RailFilter) => `project-rail-filter-${filter}`;

interface RailFooterProps {
  controller: RailController;
  onOpenMembers(): void;
}

/** Chooses what the rail lists, and adds to it. */
export function RailFooter({ controller, onOpenMembers }: RailFooterProps) {
  const texts = useRailTexts();
  // Renamed to chosen because the loop over the filters below has a filter of its own, with which
  // it is compared.
  const { filter: chosen } = useStore(controller.state);
  return (
    <footer
      data-testid="project-rail-footer"
      className="flex items-center gap-stack border-border-subtle border-t px-item-gap py-card-pad-sm"
    >
      <fieldset
        aria-label={texts.filters}
        data-testid="project-rail-filters"
        className="flex min-w-none flex-1 items-center gap-micro"
      >
        <button
          type="button"
          data-testid={filterButtonId('all')}
          aria-pressed={chosen === 'all'}
          onClick={() => controller.setFilter('all')}
          className={filterClass}
        >
          {texts.all}
        </button>
        {FILTERS.map(({ filter, text, icon: Icon }) => (
          <button
            key={filter}
            type="button"
            data-testid={filterButtonId(filter)}
            aria-label={texts[text]}
            title={texts[text]}
            aria-pressed={chosen === filter}
            onClick={() => controller.setFilter(filter)}
            className={filterClass}
          >
            <Icon aria-hidden className="size-icon-xs" />
          </button>
        ))}
      </fieldset>
      <DropdownMenu>
        <DropdownMenuTrigger
          child={({ props }) => (
            <IconButton
              {...props}
              variant="ghost"
              size="icon-sm"
              tip={texts.manage}
              testid="project-rail-actions-trigger"
            >
              <Plus aria-hidden />
            </IconButton>
          )}
        />
        <DropdownMenuContent
          side="top"
          align="end"
          aria-label={texts.actions}
          testid="project-rail-actions-menu"
        >
          <DropdownMenuItem
            testid="add-team-schedule-btn"
            onSelect={() => controller.openEditor({ kind: 'schedule' })}
          >
            <Clock aria-hidden />
            {texts.addSchedule}
          </DropdownMenuItem>
          <DropdownMenuItem
            testid="add-team-connector-btn"
            onSelect={() => controller.openEditor({ kind: 'connector', connector: null })}
          >
            <Webhook aria-hidden />
            {texts.addConnector}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem testid="rail-manage-members" onSelect={onOpenMembers}>
            <Users aria-hidden />
            {texts.manageMembers}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </footer>
  );
}
