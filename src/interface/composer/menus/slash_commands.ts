import type { ComposerTexts } from '../composer_texts';

export type CommandId = 'clear' | 'compact' | 'yolo' | 'steer' | 'queue' | 'file' | 'skill';

export interface SlashCommand {
  id: CommandId;
  label: string;
  /** The text that the user types for it. */
  reference: string;
  description: string;
}

const MAX_COMMANDS = 12;

/** The state of the composer around the menu. */
interface CommandConditions {
  hasSession: boolean;
  canSetYolo: boolean;
  isYoloOn: boolean;
  canQueue: boolean;
}

export function listCommands(conditions: CommandConditions, texts: ComposerTexts): SlashCommand[] {
  const { hasSession, canSetYolo, isYoloOn, canQueue } = conditions;
  const table: [id: CommandId, label: string, description: string, isOffered?: boolean][] = [
    ['clear', texts.clearLabel, texts.clearDescription],
    ['compact', texts.compactLabel, texts.compactDescription, hasSession],
    ['yolo', texts.yoloLabel, isYoloOn ? texts.yoloOn : texts.yoloOff, canSetYolo],
    ['steer', texts.steerLabel, texts.steerDescription],
    ['queue', texts.queueLabel, texts.queueDescription, canQueue],
    ['file', texts.fileLabel, texts.fileDescription],
    ['skill', texts.skillLabel, texts.skillDescription],
  ];
  return table.flatMap(([id, label, description, isOffered = true]) =>
    isOffered ? { id, label, reference: `/${id}`, description } : [],
  );
}

/** The typed text is a command's name; only when none begins like it, it is looked for in what the commands do. */
export function filterCommands(commands: readonly SlashCommand[], query: string): SlashCommand[] {
  const wanted = query.trim().toLocaleLowerCase();
  const named = commands.filter(({ id }) => id.startsWith(wanted));
  const found = commands.filter(({ id, label, reference, description }) =>
    [id, label, reference, description].join(' ').toLocaleLowerCase().includes(wanted),
  );
  return (named.length > 0 ? named : found).slice(0, MAX_COMMANDS);
}

/** The next place in a list, round its ends. */
export const stepHighlight = (index: number, step: 1 | -1, count: number): number =>
  (index + step + count) % count;

export const clampHighlight = (index: number, count: number): number =>
  Math.min(Math.max(0, Math.floor(index)), Math.max(0, count - 1));
