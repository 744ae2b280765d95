/*
 * Draws the list of commands, files or skills that opens above the composer's text field.
 * `ComposerMenu` follows the store of the open menu, `useMenuLook` brings each kind into one shape
 * of names, options and empty text, and `MenuList` draws that shape. The highlight lives in
 * `menus`: the pointer reports an index there, and the list shows the one that comes back with the
 * menu. The popover is kept from taking the focus, so typing can go on.
 */
import { useStore } from '@nanostores/react';
import {
  Archive,
  CornerDownRight,
  Eraser,
  FileText,
  ListOrdered,
  type LucideIcon,
  Sparkles,
  Zap,
} from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { Badge } from '../../design/badge';
import { mergeClasses } from '../../design/merge_classes';
import { PopoverContent } from '../../design/popover';
import { useMessages } from '../../texts/message_formatter';
import { useComposerTexts } from '../composer_texts';
import type { ComposerMenus, OpenMenu, SkillEntry } from './composer_menus';
import type { CommandId, SlashCommand } from './slash_commands';
import { splitFilePath } from './triggers';

/**
 * Keyed by `CommandId`, so a new command fails the type check until it has an icon here.
 */
const commandIcons: Readonly<Record<CommandId, LucideIcon>> = {
  clear: Eraser,
  compact: Archive,
  yolo: Zap,
  steer: CornerDownRight,
  queue: ListOrdered,
  file: FileText,
  skill: Sparkles,
};

const iconClass = 'size-icon-sm shrink-0 text-muted-foreground';

/**
 * The options and `aria-activedescendant` must both take their ids from here, or a screen reader
 * loses the highlighted row. The menu "files" and index 2 give "files-2".
 */
export const menuOptionId = (menuId: string, index: number) => `${menuId}-${index}`;

function CommandContent({ id, label, reference, description }: SlashCommand) {
  const texts = useComposerTexts();
  const Icon = commandIcons[id];
  // For the command "clear", the part "label" gives "composer-slash-label-command-clear".
  const testId = (part: string) => `composer-slash-${part}-command-${id}`;
  return (
    <>
      <Icon aria-hidden className={iconClass} />
      <span className="grid min-w-none flex-1">
        <span className="flex min-w-none items-center gap-item-gap">
          <span data-testid={testId('label')} className="truncate font-medium">
            {label}
          </span>
          <Badge variant="secondary" size="2xs">
            {texts.command}
          </Badge>
          <code data-testid={testId('reference')} className="ml-auto font-mono text-muted-foreground text-xs">
            {reference}
          </code>
        </span>
        <span data-testid={testId('description')} className="truncate text-muted-foreground text-xs">
          {description}
        </span>
      </span>
    </>
  );
}

/**
 * In a narrow list the folder shrinks far sooner than the name, which stays readable longer. A
 * path with an empty folder shows the name alone.
 */
function FileContent({ path }: { path: string }) {
  const { name, folder } = splitFilePath(path);
  return (
    <>
      <FileText aria-hidden className={iconClass} />
      <span data-testid="mention-item-filename" className="truncate font-mono">
        {name}
      </span>
      {folder && (
        <span
          data-testid="mention-item-dirpath"
          className="shrink-999 truncate text-muted-foreground text-xs"
        >
          {folder}
        </span>
      )}
    </>
  );
}

/**
 * The name appears only if it differs from the id, so nothing stands there twice. A missing or
 * empty description gives way to the id, which keeps the second line filled.
 */
function SkillContent({ id, name, description }: SkillEntry) {
  return (
    <>
      <Sparkles aria-hidden className={iconClass} />
      <span className="grid min-w-none flex-1">
        <span className="truncate font-medium">
          #{id}
          {name && name !== id && <span className="text-muted-foreground"> · {name}</span>}
        </span>
        <span className="truncate text-muted-foreground text-xs">{description || id}</span>
      </span>
    </>
  );
}

interface MenuLook {
  testId: string;
  label: string;
  /**
   * `key` must be unique within a menu, since React tells the rows apart by it.
   */
  options: { key: string; testId?: string; content: ReactNode }[];
  empty: { text: string; testId?: string };
}

/** The names of a menu outside the chat. */
interface MenuNames {
  testId: string;
  label: string;
  empty: string;
}

/**
 * The switch has no default, so a new kind of menu fails the type check until it gets a look here.
 */
function useMenuLook(menu: OpenMenu): MenuLook {
  const t = useMessages();
  const texts = useComposerTexts();
  switch (menu.kind) {
    case 'slash':
      return {
        testId: 'composer-slash-menu',
        label: 'Composer slash candidates',
        options: menu.items.map((command) => ({
          key: command.id,
          testId: `composer-slash-item-command-${command.id}`,
          content: <CommandContent {...command} />,
        })),
        empty: { text: texts.noCommands, testId: 'composer-slash-empty' },
      };
    case 'file': {
      // This text comes last in rank: `isUnread` goes first, then `isIndexing`. Otherwise an empty
      // query asks for a search, while a query such as "src" without matches says that nothing was
      // found.
      const emptyKey = menu.query ? 'chat.projectFilesEmpty' : 'chat.projectFilesSearchPrompt';
      return {
        testId: 'file-reference-mention-menu',
        label: 'File reference mention menu',
        options: menu.items.map((path) => ({
          key: path,
          testId: `file-reference-mention-item-${path}`,
          content: <FileContent path={path} />,
        })),
        empty: {
          text: menu.isUnread ? texts.unread : t(menu.isIndexing ? 'chat.projectFilesIndexing' : emptyKey),
          testId: 'file-reference-mention-empty',
        },
      };
    }
    case 'skill':
      return {
        testId: 'skill-reference-menu',
        label: texts.skills,
        options: menu.items.map((skill) => ({ key: skill.id, content: <SkillContent {...skill} /> })),
        empty: { text: menu.isUnread ? texts.unread : texts.noSkills },
      };
  }
}

interface ComposerMenuProps {
  menus: ComposerMenus;
  id: string;
  names?: Partial<Record<OpenMenu['kind'], MenuNames>>;
}

function MenuList({ menu, menus, id, names }: ComposerMenuProps & { menu: OpenMenu }) {
  const look = useMenuLook(menu);
  const { options } = look;
  // Names given from outside replace the test id, the label and the empty text together. The
  // options keep their content and their own test ids.
  const own = names?.[menu.kind];
  const { testId, label } = own ?? look;
  // The empty row then has no test id, as `MenuNames` holds none for it.
  const empty = own ? { text: own.empty } : look.empty;
  const { searching } = useComposerTexts();
  // Kinds of menus without this field count as not searching.
  const isSearching = 'isSearching' in menu && menu.isSearching;
  const list = useRef<HTMLDivElement>(null);
  const { highlight } = menu;
  useEffect(() => {
    // The index fits only as long as the options are the direct children of this element, in order
    // and with nothing before them. "nearest" leaves the list still while the row is in view.
    list.current?.children[highlight]?.scrollIntoView({ block: 'nearest' });
  }, [highlight]);
  // Moving the pointer within the highlighted row reports nothing, which spares the store a write
  // at each step. Without options, one disabled row shows the searching or empty text, and
  // `aria-activedescendant` is left out because it would point to no existing id.
  return (
    <PopoverContent
      ref={list}
      id={id}
      role="listbox"
      side="top"
      sideOffset={8}
      aria-label={label}
      aria-activedescendant={options.length > 0 ? menuOptionId(id, highlight) : undefined}
      testid={testId}
      // The text field keeps the focus and the caret, and works the list.
      onOpenAutoFocus={(event) => event.preventDefault()}
      onCloseAutoFocus={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      className="max-h-[min(384px,var(--radix-popover-content-available-height))] w-(--radix-popover-trigger-width) overscroll-contain p-stack"
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the text field works the list by keyboard
        // biome-ignore lint/a11y/useFocusableInteractive: and keeps the focus
        <div
          key={option.key}
          id={menuOptionId(id, index)}
          role="option"
          aria-selected={index === highlight}
          data-testid={option.testId}
          onPointerMove={() => index !== highlight && menus.setHighlight(index)}
          onClick={() => menus.pick(index)}
          className={mergeClasses(
            'flex cursor-default items-center gap-item-gap rounded-lg px-badge-inset py-control-tight',
            index === highlight && 'bg-accent text-accent-foreground',
          )}
        >
          {option.content}
        </div>
      ))}
      {options.length === 0 && (
        // biome-ignore lint/a11y/useFocusableInteractive: it can't be chosen; a list must hold an option
        <div
          role="option"
          aria-disabled
          aria-selected={false}
          data-testid={empty.testId}
          className="px-badge-inset py-card-pad-sm text-muted-foreground"
        >
          {isSearching ? searching : empty.text}
        </div>
      )}
    </PopoverContent>
  );
}

/** The list that the last word of the draft has opened. */
export function ComposerMenu({ menus, id, names }: ComposerMenuProps) {
  // The kind as the key builds the list anew when another kind opens, so no scroll position
  // carries over. While the kind stays the same, new items go into the same list. Without an open
  // menu nothing is drawn.
  const menu = useStore(menus.open);
  return menu && <MenuList key={menu.kind} menu={menu} menus={menus} id={id} names={names} />;
}
