import { atom } from 'nanostores';
import type { CapabilitySkill } from '../../../shared/api/capability_records';
import { foldText } from '../../../shared/folded_text';
import type { ProjectFileList } from '../../data/resource_operations';
import { createRuns } from '../../stores/latest_run';
import { createReadRepeats } from '../../stores/read_repeats';
import { clampHighlight, filterCommands, type SlashCommand, stepHighlight } from './slash_commands';
import { appendWord, completeTrigger, findTrigger, type Trigger, type TriggerCharacter } from './triggers';

const MAX_FILES = 50;
const MAX_SKILLS = 30;
const SEARCH_PAUSE_MS = 150;

export interface SkillEntry {
  /** Without the scope of its package. */
  id: string;
  name: string;
  description: string;
}

/** The list that stands above the text field. */
export type OpenMenu =
  | { kind: 'slash'; items: readonly SlashCommand[]; highlight: number }
  | {
      kind: 'file';
      items: readonly string[];
      highlight: number;
      /** The typed text hasn't been looked for yet: nothing found says nothing. */
      isSearching: boolean;
      query: string;
      isIndexing: boolean;
      isUnread: boolean;
    }
  | {
      kind: 'skill';
      items: readonly SkillEntry[];
      highlight: number;
      isSearching: boolean;
      /** The search has failed: that there is nothing, nobody has said. */
      isUnread: boolean;
    };

export interface MenuSurroundings {
  getText(): string;
  setText(text: string): void;
  getCommands(): readonly SlashCommand[];
  runCommand(command: SlashCommand): void;
  /** The files that the screen offers; without any, the project is searched. */
  getProjectFiles(): readonly string[];
  searchFiles(query: string): Promise<ProjectFileList>;
  /** The screen keeps the reference itself; answers whether it did. */
  addFileReference(path: string): boolean;
  getKnownSkills(): readonly CapabilitySkill[] | undefined;
  loadSkills(): Promise<readonly CapabilitySkill[]>;
  /** The user pressed Enter before the search had ended, and it has found nothing: the key means what it always does. */
  pressEnter(): void;
}

function toSkillEntries(skills: readonly CapabilitySkill[], query: string): SkillEntry[] {
  const wanted = foldText(query);
  return skills
    .filter(({ id, name, description }) =>
      id ? foldText([id, name, description].filter(Boolean).join(' ')).includes(wanted) : false,
    )
    .slice(0, MAX_SKILLS)
    .map(({ id = '', name = '', description = '' }) => ({
      id: id.replace(/^@[^:]*:/, ''),
      name: name.trim(),
      description,
    }));
}

/** The lists that the last word of the draft opens: commands behind "/", files behind "@", skills behind "#". */
export function createComposerMenus(surroundings: MenuSurroundings) {
  const open = atom<OpenMenu | null>(null);
  let slashQuery: string | null = null;
  let highlight = 0;
  /** The text at which the user closed a list of files or skills. */
  let dismissedText: string | null = null;
  let mention: Trigger | null = null;
  let skillTrigger: Trigger | null = null;
  let found: ProjectFileList = { files: [], indexing: false };
  /** The query that the files were found for; null before the first answer. */
  let foundQuery: string | null = null;
  let skills: readonly CapabilitySkill[] = [];
  let isLoadingSkills = false;
  /** The text at which Enter was pressed while a search was running. */
  let awaitedText: string | null = null;
  const startSearch = createRuns();
  const startSkillLoad = createRuns();
  let searchTimer: ReturnType<typeof setTimeout> | undefined;
  let isUnread = false;
  const repeats = createReadRepeats(open, () => {
    if (mention) searchFiles();
    else if (skillTrigger) void loadSkills();
  });

  function noteAnswer(answer: unknown): void {
    isUnread = answer === null;
    if (isUnread) repeats.noteFailure();
    else repeats.end();
  }

  const wantedFile = () => foldText(mention?.query.trim() ?? '');

  function findFiles(): readonly string[] {
    const given = surroundings.getProjectFiles();
    const wanted = wantedFile();
    if (given.length === 0 && wanted === foundQuery) return found.files;
    // Until the search has answered, its last files may still hold the wanted one.
    const files = given.length > 0 ? given : found.files;
    return wanted ? files.filter((path) => foldText(path).includes(wanted)) : files;
  }

  function describeMenu(): OpenMenu | null {
    if (slashQuery !== null) {
      const items = filterCommands(surroundings.getCommands(), slashQuery);
      return { kind: 'slash', items, highlight: clampHighlight(highlight, items.length) };
    }
    if (mention) {
      const items = findFiles().slice(0, MAX_FILES);
      const { query } = mention;
      return {
        kind: 'file',
        items,
        highlight: clampHighlight(highlight, items.length),
        isSearching: surroundings.getProjectFiles().length === 0 && wantedFile() !== foundQuery,
        query,
        isIndexing: found.indexing,
        isUnread,
      };
    }
    if (skillTrigger) {
      const items = toSkillEntries(skills, skillTrigger.query);
      return {
        kind: 'skill',
        items,
        highlight: clampHighlight(highlight, items.length),
        isSearching: isLoadingSkills,
        isUnread,
      };
    }
    return null;
  }

  const show = () => {
    const menu = describeMenu();
    if (menu || open.get()) open.set(menu);
  };

  /** A search has answered: what the user pressed meanwhile holds now. */
  function showFound(): void {
    show();
    const menu = open.get();
    if (awaitedText === null || (menu && 'isSearching' in menu && menu.isSearching)) return;
    const isSameText = awaitedText === surroundings.getText();
    awaitedText = null;
    if (!isSameText || !menu) return;
    if (menu.items.length > 0) pick(menu.highlight);
    else surroundings.pressEnter();
  }

  function searchFiles(): void {
    const isLatest = startSearch();
    clearTimeout(searchTimer);
    if (!mention) {
      found = { files: [], indexing: false };
      foundQuery = null;
    }
    if (!mention || surroundings.getProjectFiles().length > 0) return;
    const query = mention.query.trim();
    searchTimer = setTimeout(
      async () => {
        const answer = await surroundings.searchFiles(query).catch(() => null);
        if (!isLatest()) return;
        noteAnswer(answer);
        found = answer ?? { files: [], indexing: false };
        foundQuery = foldText(query);
        showFound();
      },
      query === '' ? 0 : SEARCH_PAUSE_MS,
    );
  }

  /** Shows the known skills at once; models that were connected since may have changed them. */
  async function loadSkills(): Promise<void> {
    const isLatest = startSkillLoad();
    skills = surroundings.getKnownSkills() ?? [];
    isLoadingSkills = skills.length === 0;
    const loaded = await surroundings.loadSkills().catch(() => null);
    if (!isLatest()) return;
    noteAnswer(loaded);
    isLoadingSkills = false;
    skills = loaded ?? skills;
    showFound();
  }

  /** Looks at the last word again. */
  function follow(text: string): void {
    if (text !== dismissedText) dismissedText = null;
    const isActive = dismissedText === null;
    const newMention = isActive ? findTrigger(text, '@') : null;
    const newSkill = isActive ? findTrigger(text, '#') : null;
    const isOtherMention = newMention?.query !== mention?.query;
    const isOtherSkill = newSkill?.query !== skillTrigger?.query;
    const isNewSkill = newSkill && (!skillTrigger || skills.length === 0);
    mention = newMention;
    skillTrigger = newSkill;
    if (isOtherMention) searchFiles();
    if (isNewSkill && isOtherSkill) void loadSkills();
    if (isOtherMention || isOtherSkill) highlight = 0;
    show();
  }

  function openSlash(query: string | null): void {
    slashQuery = query;
    highlight = 0;
    show();
  }

  function close(): void {
    if (slashQuery !== null) {
      openSlash(null);
      return;
    }
    dismissedText = surroundings.getText();
    follow(dismissedText);
  }

  function pick(index: number): void {
    const menu = open.get();
    const text = surroundings.getText();
    if (menu?.kind === 'slash') {
      const command = menu.items[index];
      if (!command) return;
      openSlash(null);
      surroundings.runCommand(command);
    } else if (menu?.kind === 'file' && mention) {
      const path = menu.items[index];
      if (path === undefined) return;
      const isKept = surroundings.addFileReference(path);
      surroundings.setText(
        isKept ? text.slice(0, mention.start) : completeTrigger(text, mention, `@${path}`),
      );
    } else if (menu?.kind === 'skill' && skillTrigger) {
      const skill = menu.items[index];
      if (skill) surroundings.setText(completeTrigger(text, skillTrigger, `#${skill.id}`));
    }
  }

  return {
    open,

    /** The user typed, or the draft came from elsewhere. */
    followText(text: string, isTyped: boolean): void {
      const query = findTrigger(text, '/')?.query ?? null;
      // Only typing opens it, but it never outlives the command that it belongs to.
      if (query !== slashQuery && (isTyped || slashQuery !== null)) openSlash(isTyped ? query : null);
      follow(text);
    },

    startWord(character: TriggerCharacter): void {
      dismissedText = null;
      surroundings.setText(appendWord(surroundings.getText(), character));
      openSlash(character === '/' ? '' : null);
    },

    openCommands: () => openSlash(''),

    /** For tests and tools that watch the page. */
    describeMention: () =>
      JSON.stringify({
        at: mention !== null,
        files: findFiles().length,
        dismissed: dismissedText !== null,
      }),

    setHighlight(index: number): void {
      highlight = index;
      show();
    },

    pick,

    /**
     * Moves, picks or closes by keyboard. Answers whether the menu took the key; an empty one is only closed, and keeps
     * Enter until its search has ended.
     */
    pressKey(key: string): boolean {
      const menu = open.get();
      if (!menu) return false;
      if (menu.items.length === 0 && key === 'Enter' && 'isSearching' in menu && menu.isSearching) {
        awaitedText = surroundings.getText();
        return true;
      }
      if (menu.items.length === 0 && key !== 'Escape') return false;
      switch (key) {
        case 'ArrowDown':
        case 'ArrowUp':
          highlight = stepHighlight(menu.highlight, key === 'ArrowDown' ? 1 : -1, menu.items.length);
          show();
          return true;
        case 'Escape':
          close();
          return true;
        case 'Enter':
        case 'Tab':
          if (menu.kind === 'file' && key === 'Tab') return false;
          pick(menu.highlight);
          return true;
        default:
          return false;
      }
    },

    stop(): void {
      clearTimeout(searchTimer);
      startSearch();
      startSkillLoad();
    },
  };
}

export type ComposerMenus = ReturnType<typeof createComposerMenus>;
