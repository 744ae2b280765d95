/*
 * Draws the dropdown that switches a conversation between solo and team. The trigger and the items
 * are both drawn from one table, so icon and text agree. The mode itself belongs to the caller: a
 * choice goes out through onModeChange and shows only when the mode prop follows.
 */
import { User, Users } from 'lucide-react';
import { Button } from '../../design/button';
import {
  ChevronDownIcon,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { useWritingOn } from '../../design/leaving_layer';
import { pageArea } from '../../design/page_area';
import { useMessages } from '../../texts/message_formatter';

/**
 * The order matters, since the trigger finds its entry by position: solo at 0, team at 1. The
 * const assertion narrows each id to the type that onModeChange takes.
 */
const modes = [
  { id: 'solo', icon: User, key: 'chat.modeSolo' },
  { id: 'team', icon: Users, key: 'chat.modeTeam' },
] as const;

interface ModeSelectProps {
  mode: 'solo' | 'team';
  onModeChange(mode: 'solo' | 'team'): void;
  writeOn(): void;
}

export function ModeSelect({ mode, onModeChange, writeOn }: ModeSelectProps) {
  const { noteChoice, onCloseAutoFocus } = useWritingOn(writeOn);
  const t = useMessages();
  // The icon is renamed with a capital because JSX takes a lower-case name for an HTML element.
  const { icon: CurrentIcon, key: currentKey } = modes[mode === 'team' ? 1 : 0];
  return (
    <span data-testid="mode-toggle-group" className="contents">
      <DropdownMenu>
        <DropdownMenuTrigger
          child={({ props }) => (
            <Button size="xs" variant="outline" testid="mode-select-trigger" {...props}>
              <CurrentIcon aria-hidden />
              {t(currentKey)}
              <ChevronDownIcon aria-hidden />
            </Button>
          )}
        />
        <DropdownMenuContent
          side="top"
          align="start"
          testid="mode-select-menu"
          collisionBoundary={pageArea()}
          onCloseAutoFocus={onCloseAutoFocus}
          className="min-w-menu-sm"
        >
          {modes.map(({ id, icon: Icon, key }) => (
            <DropdownMenuItem
              key={id}
              testid={`mode-item-${id}`}
              aria-current={id === mode || undefined}
              onSelect={() => {
                // Noted first, before the caller reacts to the new mode. Choosing the current mode
                // again is passed on as well.
                noteChoice();
                onModeChange(id);
              }}
              className="aria-[current=true]:bg-accent"
            >
              <Icon aria-hidden />
              {t(key)}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </span>
  );
}
