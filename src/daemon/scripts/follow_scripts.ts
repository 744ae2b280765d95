import type { AgentActions } from '../chat/agent_actions';
import type { ChatMessage } from '../chat/chat_message';
import { inSystemLanguage, type Language } from '../common/language';
import type { LackingProvider } from '../models/first_model';
import { introduce } from './introduction';
import { isReflection } from './reflection';
import type { Script } from './script';
import { scripts } from './script_table';

interface Cue {
  script: Script;
  position: number;
  amount: number | null;
}

/** The language of whoever has written a text. Agents are told in Chinese to look back, whatever the user speaks. */
export function languageOf(text: string): Language {
  if (isReflection(text)) return inSystemLanguage<Language>({ zh: 'zh', en: 'en' });
  return /[\u3400-\u9fff]/.test(text) ? 'zh' : 'en';
}

/** The place in a text that asks for a script: the English word alone, or the Chinese one anywhere. */
function findCue(script: Script, text: string): Cue | null {
  const found = new RegExp(`(?:\\b${script.word.en}\\b|${script.word.zh})\\s*(\\d+)?`, 'i').exec(text);
  return found && { script, position: found.index, amount: found[1] === undefined ? null : Number(found[1]) };
}

/** Plays the scripts that a message asks for, in the order of their words; explains itself to any other. */
export async function followScripts(
  agent: AgentActions,
  message: ChatMessage,
  lacking: readonly LackingProvider[],
): Promise<void> {
  const language = languageOf(message.text);
  const cues = scripts
    .flatMap((script) => findCue(script, message.text) ?? [])
    .sort((left, right) => left.position - right.position);
  if (cues.length === 0) return introduce(agent, language, message.attachmentIds.length, lacking);
  for (const { script, amount } of cues) {
    await script.play({ agent, amount, word: (wording) => wording[language] });
  }
}
