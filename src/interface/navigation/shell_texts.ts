/*
 * Holds the words of the window's frame in Chinese and English and hands out the set for the
 * active locale. The Chinese table decides which keys exist, and the type taken from it obliges
 * the English table to have the same ones. Both getters look the locale up in one record: the
 * plain one reads the store at the moment of the call, the hook subscribes to it.
 */
import { useStore } from '@nanostores/react';
import type { AppLocale } from '../../shared/api/locale';
import { appLocale } from '../texts/active_locale';

/** The window's own words, for which the catalogs have no key. */
const chinese = {
  back: '后退',
  forward: '前进',
  expandSideList: '展开侧栏',
  collapseSideList: '收起侧栏',
  resizePanel: '调整面板宽度',
  showPanel: '展开面板',
  breadcrumb: '页面导航',
  sections: '主导航',
  assets: '资产',
  projects: '项目',
  agents: '智能体',
  plugins: '插件',
  settings: '设置',
  daemonConnecting: '连接中',
  daemonDisconnected: '未连接',
  daemonFailed: '异常',
  recent: '最近',
  documents: '文档',
  data: '数据',
  images: '图片',
  other: '其他',
  allAssets: '全部资产',
  noAssets: '还没有资产',
  noAssetsHint: '资产来自项目交付物、已安装插件包，以及会话里生成的文件。这个空间目前还没有可读资产。',
  reload: '重新加载应用',
  noSuchPage: '当前版本没有这个页面',
  filesNotTaken: '旧项目模型已删除，请使用项目组或智能体工作区',
  agentReference: '项目组成员',
  flowReference: '当前项目组',
  taskReference: '项目任务',
  testEnvironment: '当前环境: SIT (集成测试版本)',
};

/**
 * The values are plain strings rather than the Chinese literals, so a key added above fails to
 * compile until the English table has it too.
 */
export type ShellTexts = Readonly<Record<keyof typeof chinese, string>>;

const english: ShellTexts = {
  back: 'Back',
  forward: 'Forward',
  expandSideList: 'Show side list',
  collapseSideList: 'Hide side list',
  resizePanel: 'Resize panel',
  showPanel: 'Show panel',
  breadcrumb: 'Breadcrumb',
  sections: 'Sections',
  assets: 'Assets',
  projects: 'Projects',
  agents: 'Agents',
  plugins: 'Extensions',
  settings: 'Settings',
  daemonConnecting: 'Connecting',
  daemonDisconnected: 'Offline',
  daemonFailed: 'Error',
  recent: 'Recent',
  documents: 'Documents',
  data: 'Data',
  images: 'Images',
  other: 'Other',
  allAssets: 'All assets',
  noAssets: 'No assets yet',
  noAssetsHint:
    'Assets come from project deliverables, installed extensions and files made in conversations. This space has none yet.',
  reload: 'Reload application',
  noSuchPage: 'This version doesn’t have this page',
  filesNotTaken: 'Files can’t be dropped here. Use a project group or an agent’s workspace.',
  agentReference: 'Project member',
  flowReference: 'Current project group',
  taskReference: 'Project task',
  testEnvironment: 'Environment: SIT (integration test build)',
};

/**
 * A further member of AppLocale doesn't compile until it has a table here, which is why the
 * lookups below need no fallback.
 */
const texts: Readonly<Record<AppLocale, ShellTexts>> = { 'zh-CN': chinese, 'en-US': english };

/**
 * For code outside components. Text kept from the result stays in the old language after a change
 * of locale, so call this when the text is needed.
 */
export const getShellTexts = (): ShellTexts => texts[appLocale.get()];

/** For components: drawn anew when the locale changes. */
export const useShellTexts = (): ShellTexts => texts[useStore(appLocale)];
