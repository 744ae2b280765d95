/*
 * Supplies English names and descriptions for the shipped extensions, looked up by bundle id. The
 * locale is read at each call, so a text fetched earlier does not change with the language. In any
 * other locale, and for an id that is not in the table, the result is undefined and the caller has
 * to fall back on the extension's own words.
 */
import { appLocale } from './active_locale';

/**
 * Both texts are required, so an entry can't translate the name and leave out the description.
 */
interface ExtensionWords {
  name: string;
  description: string;
}

/**
 * Shared by two bundle ids below, so an edit here changes both.
 */
const feishu: ExtensionWords = {
  name: 'Feishu connector',
  description:
    'Connects the bots of your own Feishu (Lark) app, one project group each. Texts, cards, images and files go both ways.',
};

/** The shipped extensions describe themselves in Chinese only. */
const ENGLISH_WORDS: Readonly<Record<string, ExtensionWords | undefined>> = {
  '@tessarin.core': {
    name: 'tessarin Core',
    description:
      'The official extension: providers, the Codex and Pellmora drivers, streamed answers, search and decisions, tools, skills, tool servers and generated interfaces, all in wasm-p3 components.',
  },
  '@tessarin.cutloom': {
    name: 'tessarin Cutloom',
    description:
      'Edits videos on this device, always with the same result: probes, cuts, joins, composes, checks and renders.',
  },
  '@dravent.allinone': {
    name: 'Dravent All-in-One providers',
    description:
      'RunningHub’s video workflows and the protocols of many services in one component: Kie, Yir, RunningHub, ElevenLabs, OpenRouter, DeepSeek and SiliconFlow.',
  },
  '@dravent.feishu': feishu,
  '@tessarin.feishu': feishu,
  '@dravent.zuli': {
    name: 'Zuli channel',
    description:
      'The message channel of Fernhollow’s messenger Zuli: stays connected, confirms events, delivers replies and keeps the bots’ settings.',
  },
};

/** The words of a shipped extension where its own are in another language. */
export const extensionWords = (bundleId: string): ExtensionWords | undefined =>
  appLocale.get() === 'en-US' ? ENGLISH_WORDS[bundleId] : undefined;
