/*
 * Decides which settings sections a search text finds. For a section it gathers the translated
 * labels, fixed keywords, the user's own name where there is one, and for the shortcuts their
 * actions; one text containing the query is enough. The word table is built once on loading and
 * holds message keys, which are translated at each search, so the labels follow the translator
 * passed in. The page uses the result to filter the section table.
 */
import { foldText } from '../../shared/folded_text';
import type { MessageKey } from '../texts/message_keys';
import {
  BUDGET_FIELDS,
  IDLE_FIELDS,
  SCHEMES,
  STORAGE_FIELDS,
  WATERMARK_FIELDS,
} from './context/tuning_fields';
import { SETTINGS_SECTIONS, type SettingsSectionId } from './settings_sections';
import { listShortcutGroups } from './shortcut_groups';
import { getShortcutsTexts } from './shortcuts_texts';

/**
 * The tuning fields of the context section, brought from differently nested tables into one flat
 * list. Reading the tables themselves means that a field added to one of them can be searched
 * without a change here. Only the label key matters, which is why the element type is cut down to
 * it.
 */
const contextFields: readonly { labelKey: MessageKey }[] = [
  ...Object.values(WATERMARK_FIELDS).flat(),
  ...BUDGET_FIELDS,
  ...Object.values(SCHEMES).flatMap(({ fields }): readonly { labelKey: MessageKey }[] => fields),
  ...Object.values(IDLE_FIELDS).flat(),
  ...STORAGE_FIELDS,
];

/** Words by which a section is found, besides the user's own names in it: its labels, and others for the same. */
const SEARCH_WORDS: Record<
  SettingsSectionId,
  { titles: readonly MessageKey[]; keywords: readonly string[] }
> = {
  profile: {
    titles: [
      'settings.space.profileSectionTitle',
      'settings.space.avatarLabel',
      'settings.space.nicknameLabel',
      'settings.space.googleIdentityTitle',
      'settings.space.googleIdentitySignedIn',
      'settings.space.googleIdentityNotSignedIn',
    ],
    keywords: [
      'profile',
      'nickname',
      'avatar',
      'google',
      'login',
      'oauth',
      '用户',
      '昵称',
      '头像',
      '资料',
      '登录',
      '身份',
      '未登录',
      '已登录',
    ],
  },
  assistant: {
    titles: ['settings.space.assistantSectionTitle', 'settings.space.assistantNameLabel'],
    keywords: ['assistant', 'ai', 'name', '助理', '名称', '助手'],
  },
  appearance: {
    titles: [
      'settings.space.appearanceSectionTitle',
      'settings.space.tabAppearance',
      'settings.space.themeLabel',
      'settings.space.languageLabel',
    ],
    keywords: [
      'appearance',
      'theme',
      'dark',
      'light',
      'system',
      'language',
      'locale',
      'chinese',
      'english',
      '主题',
      '外观',
      '语言',
      '模式',
      '中文',
      '英文',
      '深色',
      '浅色',
    ],
  },
  advanced: {
    titles: [
      'settings.space.advancedSectionTitle',
      'settings.space.cacheTitle',
      'settings.space.clearCacheBtn',
      'settings.space.browserProxyDefaultLabel',
      'settings.space.browserProxyTitle',
      'settings.space.browserRelay.title',
      'settings.space.browserRelay.connectedBrowsersTitle',
      'settings.space.browserRelay.portLabel',
      'settings.space.browserRelay.tokenLabel',
      'settings.space.browserRelay.exportTitle',
      'settings.space.browserRelay.exportPathLabel',
      'settings.space.browserRelay.guideTitle',
      'settings.space.browserRelay.securityTitle',
    ],
    keywords: [
      'advanced',
      'cache',
      'devtools',
      'proxy',
      'socks5',
      'http',
      '高级',
      '缓存',
      '清理',
      '代理',
      '浏览器代理',
    ],
  },
  shortcuts: {
    titles: ['settings.space.shortcutsSectionTitle'],
    keywords: ['shortcuts', 'keyboard', '快捷键', '键盘', 'enter', 'esc'],
  },
  context: {
    titles: [
      'settings.space.tabContext',
      'settings.space.contextSectionTitle',
      'settings.space.ctxGlobalTitle',
      'settings.space.ctxEnabled',
      'settings.space.ctxWatermarkMode',
      'settings.space.ctxSummaryPolicy',
      'settings.space.ctxLifecycleTitle',
      'settings.space.ctxIdleName',
      'settings.space.ctxGcName',
      ...Object.values(SCHEMES).map(({ nameKey }) => nameKey),
      ...contextFields.map(({ labelKey }) => labelKey),
    ],
    keywords: ['context', 'compact', 'shake', '压缩', '上下文'],
  },
  daemon: {
    titles: [
      'settings.space.tabDaemon',
      'settings.space.yoloSectionTitle',
      'settings.space.yoloSwitchLabel',
      'settings.space.daemonStatusLabel',
      'settings.space.clientVersion',
      'settings.space.kernelVersion',
      'settings.space.daemonPort',
      'settings.space.daemonPlatform',
      'settings.space.daemonDataDir',
    ],
    keywords: [
      'daemon',
      'port',
      'status',
      'yolo',
      'auto',
      'feedback',
      '反馈',
      '审批',
      '自动放行',
      '守护进程',
      '端口',
      '状态',
      '40821',
    ],
  },
  about: {
    titles: [
      'settings.space.navAbout',
      'settings.space.aboutSectionTitle',
      'settings.space.clientVersion',
      'settings.space.kernelVersion',
    ],
    keywords: ['about', 'version', 'client', '关于', '版本', 'tessarin'],
  },
  'system-update': {
    titles: [
      'settings.space.navSystemUpdate',
      'settings.space.updateChannel',
      'settings.space.updatePeriodicCheck',
      'settings.space.updateCheckOnStartup',
      'settings.space.updateSourceUrl',
      'settings.space.updateUnattendedAutoUpdate',
      'settings.space.checkUpdate',
    ],
    keywords: ['update', 'updates', 'system update', '更新', '升级'],
  },
};

/**
 * The part of the preferences that a search looks at; a caller can pass its whole preferences
 * object.
 */
interface SettingsNames {
  nickname: string;
  assistantName: string;
}

/** For each section whether a search shows it; an empty search shows them all. */
export function matchSettingsSections(
  query: string,
  { nickname, assistantName }: SettingsNames,
  translate: (key: MessageKey) => string,
): Readonly<Record<string, boolean>> {
  // The texts below go through `foldText` too, so both sides are compared in the same form.
  // Folding just one of them would lose matches.
  const wanted = foldText(query.trim());
  // Partial, because the other sections have no name given by the user.
  const ownNames: Partial<Record<SettingsSectionId, string>> = {
    profile: nickname,
    assistant: assistantName,
  };
  // A function, so the groups are built just when the shortcuts section is really checked. It
  // keeps the actions and drops the keys: 'F5' finds nothing through these rows, while 'Enter' and
  // 'Esc' are covered by keywords. With the keys gone, the platform argument can stay at its
  // default.
  const listShortcuts = () =>
    listShortcutGroups(getShortcutsTexts(), translate).flatMap(({ rows }) =>
      rows.map(({ action }) => action),
    );
  const matches = (id: SettingsSectionId): boolean => {
    const { titles, keywords } = SEARCH_WORDS[id];
    // A section without an own name adds an empty string, which cannot contain a query that has at
    // least one character. Labels come in the current language, while the keywords hold Chinese
    // and English side by side, so 'dark' finds the appearance section in either.
    const texts = [...titles.map((key) => translate(key)), ownNames[id] ?? '', ...keywords];
    // `texts` is a new array on each call, so adding to it leaves the shared word table as it was.
    if (id === 'shortcuts') texts.push(...listShortcuts());
    // Looks for the query as one piece anywhere within a text and does not split it into words:
    // 'system up' is found in the keyword 'system update', 'update system' is not.
    return texts.some((text) => foldText(text).includes(wanted));
  };
  // Each section in the table gets an entry, true or false. An empty query is settled first, which
  // spares the translating when no search is on.
  return Object.fromEntries(SETTINGS_SECTIONS.map(({ id }) => [id, wanted === '' || matches(id)]));
}
