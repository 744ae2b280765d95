/*
 * Holds the texts of the extension views in Chinese and English and hands them to
 * createScreenTexts, which gives a getter and a hook. The Chinese object sets the ExtensionTexts
 * type and the English one has to fulfil it, so a key that is missing in English doesn't compile.
 * Some wordings come from the general catalogs, and texts that contain a name, a version, a folder
 * or a number are functions.
 */
import { enUs } from '../texts/en_us/catalog';
import { createScreenTexts } from '../texts/screen_texts';
import { zhCn } from '../texts/zh_cn/catalog';

/**
 * A new text starts here and then needs its English counterpart. The object isn't declared as
 * const, so plain literals have the type string and the translation is free to differ.
 */
const chinese = {
  heading: '插件中心',
  searchPlaceholder: '搜索插件名称、包名或能力',
  searchLabel: '搜索可安装插件',
  refresh: '刷新插件',
  backToSearch: '返回插件搜索',
  marketplace: zhCn.extensions.marketplaceTitle,
  installedGroup: zhCn.extensions.installedTab,

  intro: '官方扩展注册表与本地可用扩展包，安装后自动校验并热加载生效。',
  nothingFound: '未找到匹配的扩展包。可使用下方来源直接安装。',
  builtin: '内置 · 已启用',
  isInstalled: zhCn.extensions.installed,
  official: zhCn.extensions.officialHubBadge,
  // The text adds the "v" itself, so the version has to come without one: "1.2.0" gives "v1.2.0",
  // but "v1.2.0" would give "vv1.2.0".
  updatable: (version: string) => `可更新 v${version}`,
  noDescription: '清单未提供说明',
  showDetails: '查看详情',
  install: '安装插件',
  installing: zhCn.extensions.installing,
  // Adds the "v" as well, so it takes the same bare version as updatable.
  update: (version: string) => `更新至 v${version}`,
  updating: zhCn.extensions.updating,
  remove: zhCn.extensions.uninstallAction,
  // The quotation marks belong to the text; callers pass the bare name.
  removeTitle: (name: string) => `卸载「${name}」？`,
  removeQuestion: '它的设置会一并删除，且无法恢复。',
  removing: zhCn.extensions.removing,

  installFromSource: '从已有来源安装',
  sourceHint:
    '输入本地扩展包目录、包坐标（如 @dravent.allinone@0.1.1）或远程 .tar.gz 地址。不可用来源会明确报错，不会显示安装成功。',
  sourcePlaceholder: '扩展包目录、包坐标或 https://...tar.gz',
  sourceLabel: '扩展包安装来源',
  chooseFolder: '选择目录',
  previewAndInstall: '预览并安装插件',
  installed: '插件已安装并热加载生效。',
  installFailed: '插件安装失败',
  // Takes the bundle id, unlike removeTitle, which takes a name.
  removed: (bundleId: string) => `已卸载 ${bundleId} 并从运行时注销。`,
  removeFailed: '插件卸载失败',

  installedExtensions: '已安装的插件',
  readingInstalled: '正在读取已安装插件…',
  readAgain: '重新读取插件',
  noneInstalled: '暂无已安装插件，请在插件中心安装。',
  selectedInSpace: '当前空间已选择',
  needsVersion: '需要选择版本',
  notSelectedInSpace: '当前空间未选择',

  removeVersion: '卸载此版本',
  remoteRegistry: '远程注册表',
  remoteCaption: '远程官方市场扩展包 · 安装后自动完成校验、解压与热加载',
  localCaption: '本地可安装来源 · 以下为包清单声明的贡献',
  // All three parameters are numbers, so swapped arguments would compile; captionOf passes them in
  // this order. The last is the total without duplicates: 5 declared and 4 mounted, of which 3 are
  // the same, make 6.
  selectedCaption: (declared: number, mounted: number, unique: number) =>
    `已安装 · 清单声明资源 ${declared} 项 · 当前空间运行时挂载 ${mounted} 项 · 去重合计 ${unique} 项`,
  // Has no place for a mounted count, because ExtensionDetail doesn't load mounts for an
  // unselected version and a 0 would read as if nothing were mounted.
  unselectedCaption: (declared: number) =>
    `已安装 · 清单声明资源 ${declared} 项 · 此版本非当前空间选定版本，未读取运行时挂载`,
  versionSelected: '当前空间已选择此版本',
  versionNotSelected: '此版本未被当前空间选择',
  selectVersion: '为当前空间选择此版本',
  noSpaceForVersion: '请先选择空间，再选择插件版本',
  versionNotKept: '空间插件版本写入后读回不一致',
  mountedNow: '当前空间运行时已挂载',
  mountRoot: (folder: string) => `挂载根：${folder}`,
  showSchema: '查看真实参数 Schema',
  showDeclaration: '查看清单声明',
  remoteOverview: '远程注册表能力概览',
  remoteOverviewHint: '安装该扩展包后可查看完整清单明细与运行时挂载状态。',
  declaresNothing: '此版本清单未声明任何贡献能力。',

  runtimeMounts: '当前空间运行时挂载',
  mountsOfOtherVersion:
    '此版本不是当前空间选定版本；为当前空间选定此版本后，才会展示它真实挂载的技能与工具，避免与其他已激活版本的资源混在一起。',
  noSpaceForMounts: '未确定当前空间，无法读取运行时挂载资源；请先选择空间。',
  readingMounts: '正在读取当前空间运行时挂载资源…',
  mountsFailed: '运行时挂载读取失败',
  nothingUndeclared: '当前空间未挂载清单声明之外的资源（清单声明的资源已在上方列出，已按统一资源身份去重）。',
  undeclaredHint:
    '以下资源来自当前空间真实运行时（本机技能根挂载技能、宿主底层原语与包内实现工具），按统一资源身份 @org/pkg/bbb.ccc 归属本包并按 ID 与清单声明去重，均未计入上方清单条目。',
  noSchema: '该工具未提供入参 Schema。',
  readSkill: '读取真实技能正文',
  readingSkill: '正在读取真实技能正文…',
  hideSkill: '收起正文',
};

/**
 * Taken from the object, not written by hand, so it follows when a text is added or gets another
 * parameter. Helpers such as captionOf and spaceStateOf take the texts as an argument of this
 * type.
 */
export type ExtensionTexts = typeof chinese;

/**
 * The annotation compares the keys in both directions: a missing one and an extra one are both
 * errors. It also gives the arrow functions their parameter types, which is why they are written
 * without any.
 */
const english: ExtensionTexts = {
  heading: 'Extensions',
  searchPlaceholder: 'Search by name, package or capability',
  searchLabel: 'Search extensions',
  refresh: 'Refresh extensions',
  backToSearch: 'Back to all extensions',
  marketplace: enUs.extensions.marketplaceTitle,
  installedGroup: enUs.extensions.installedTab,

  intro: 'Extensions from the official registry and from this device. They are checked and work at once.',
  nothingFound: 'No extension matches. You can install one from a source below.',
  builtin: 'Built in',
  isInstalled: enUs.extensions.installed,
  official: enUs.extensions.officialHubBadge,
  // For "1.2.0" this reads "Update: v1.2.0". Being a function, it lets each language place the
  // version where its wording needs it.
  updatable: (version) => `Update: v${version}`,
  noDescription: 'No description',
  showDetails: 'Details',
  install: 'Install',
  installing: enUs.extensions.installing,
  update: (version) => `Update to v${version}`,
  updating: enUs.extensions.updating,
  remove: enUs.extensions.uninstallAction,
  // Brings its own quotation marks, as the Chinese text does, so a name that is already quoted
  // would show two pairs.
  removeTitle: (name) => `Uninstall “${name}”?`,
  removeQuestion: 'Its settings go with it, for good.',
  removing: enUs.extensions.removing,

  installFromSource: 'Install from a source',
  sourceHint:
    'Enter an extension’s folder, its coordinate (such as @dravent.allinone@0.1.1) or the address of a .tar.gz archive. If it can’t be used, you’ll see why.',
  sourcePlaceholder: 'Folder, coordinate or https://...tar.gz',
  sourceLabel: 'Where to install from',
  chooseFolder: 'Choose folder',
  previewAndInstall: 'Check and install',
  installed: 'Extension installed and ready.',
  installFailed: 'Couldn’t install the extension',
  // Says less than the Chinese text, which also mentions the runtime. The type compares keys and
  // parameters, not the content.
  removed: (bundleId) => `${bundleId} uninstalled.`,
  removeFailed: 'Couldn’t uninstall the extension',

  installedExtensions: 'Installed extensions',
  readingInstalled: 'Loading extensions…',
  readAgain: 'Retry',
  noneInstalled: 'No extensions yet. Install one from the marketplace.',
  selectedInSpace: 'Used in this space',
  needsVersion: 'Choose a version',
  notSelectedInSpace: 'Not used in this space',

  removeVersion: 'Uninstall this version',
  remoteRegistry: 'Remote registry',
  remoteCaption: 'From the official marketplace · Checked, unpacked and loaded when installed',
  localCaption: 'Can be installed from this device · Below is what its manifest declares',
  // Parameters are matched by position, not by name. With 5, 4 and 6 the line reads "Installed · 5
  // declared · 4 mounted in this space · 6 in all".
  selectedCaption: (declared, mounted, unique) =>
    `Installed · ${declared} declared · ${mounted} mounted in this space · ${unique} in all`,
  // The wording covers two cases, another version or none, since captionOf sees just that selected
  // isn't set and can't tell them apart.
  unselectedCaption: (declared) =>
    `Installed · ${declared} declared · This space uses another version or none, so its mounts aren’t shown`,
  versionSelected: 'This space uses this version',
  versionNotSelected: 'This space doesn’t use this version',
  selectVersion: 'Use in this space',
  noSpaceForVersion: 'Choose a space first, then a version',
  versionNotKept: 'The space didn’t keep the chosen version',
  mountedNow: 'Mounted in this space',
  mountRoot: (folder) => `Mounted from ${folder}`,
  showSchema: 'Parameters',
  showDeclaration: 'Declaration',
  remoteOverview: 'Overview from the remote registry',
  remoteOverviewHint: 'Install the extension to see everything it declares and what is mounted.',
  declaresNothing: 'This version’s manifest declares nothing.',

  runtimeMounts: 'Mounted in this space',
  mountsOfOtherVersion:
    'This space doesn’t use this version. Choose it for this space to see the skills and tools that it really mounts.',
  noSpaceForMounts: 'No space is chosen, so there is nothing to read. Choose a space first.',
  readingMounts: 'Loading what this space has mounted…',
  mountsFailed: 'Couldn’t load what is mounted',
  nothingUndeclared: 'Nothing is mounted beyond what the manifest declares above.',
  undeclaredHint:
    'This space has these too: skills from this device’s folders and tools of the daemon that belong to the package but aren’t in its manifest.',
  noSchema: 'This tool tells nothing of its parameters.',
  readSkill: 'Show skill text',
  readingSkill: 'Loading skill text…',
  hideSkill: 'Hide skill text',
};

/**
 * Renaming the two results gives importers names that tell which screen the texts belong to. The
 * keys are locale tags, and the type argument holds both languages to the same shape, so views can
 * use any text without asking which language is on.
 */
export const { getTexts: getExtensionTexts, useTexts: useExtensionTexts } = createScreenTexts<ExtensionTexts>(
  { 'zh-CN': chinese, 'en-US': english },
);
