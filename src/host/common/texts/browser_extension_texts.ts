/*
 * Holds what the user reads about browser extensions, in Chinese and English, and apart from it a
 * plain table of log lines that ignores the language. The first is a function that picks a table
 * at each call, so a caller who keeps the table also keeps its language after a change. Callers
 * use an entry without knowing the language, so its name and arguments have to agree in both
 * tables.
 */
import { createHostTexts } from './host_texts';

/** Adding extensions to the in-app browser, and what can go wrong. */
export const browserExtensionTexts = createHostTexts({
  'zh-CN': {
    notReady: '内置浏览器尚未就绪，请稍后重试',
    chooseArchive: '选择 Chrome 插件包（.crx / .zip）',
    archives: 'Chrome 插件包',
    chooseFolder: '选择已解压的 Chrome 插件文件夹',
    // The limit comes from the caller, so the sentence follows it: 30 gives “下载超时（30 秒）”.
    timedOut: (seconds: number) => `下载超时（${seconds} 秒）`,
    noConnection: '无法连接到应用商店，或连接已中断',
    notUnpacked: (reason: string) => `插件包解压失败（${reason}）`,
    incomplete: 'CRX 包头已识别但缺少 ZIP 负载，插件包可能下载不完整',
    noManifest:
      '未找到 manifest.json：请选择已解压的 Chrome 插件目录，或包含 manifest.json 的 .crx / .zip 包',
    noObject: 'manifest.json 顶层必须是对象',
    // Both arguments are strings, so exchanging path and reason would pass the type check and only
    // show in the sentence.
    unreadableManifest: (path: string, reason: string) => `manifest.json 解析失败（${path}）：${reason}`,
    noSuchPath: (path: string) => `本地插件路径不存在：${path}`,
    unknownKind: '仅支持已解压插件文件夹（含 manifest.json）或 .crx / .zip 插件包',
    noStoreId: '未识别到 Chrome 插件 ID：请粘贴 32 位插件 ID 或应用商店详情页链接',
    // The reason goes in as given; taken from the other language, it would leave a mixed sentence.
    notDownloaded: (id: string, reason: string) => `插件下载失败（扩展 ${id}）：${reason}`,
    noPackage: '下载内容不是合法的 CRX/ZIP 插件包（该插件可能禁止离线安装，或下载被网络策略拦截）',
    notSigned: (id: string) => `插件包没有扩展 ${id} 的有效签名，未安装`,
    noId: '插件 ID 不能为空',
    notInstalled: (id: string) => `未找到已安装的浏览器插件：${id}`,
  },
  'en-US': {
    notReady: 'The in-app browser is not ready yet. Please try again in a moment.',
    chooseArchive: 'Choose a Chrome extension (.crx / .zip)',
    archives: 'Chrome extensions',
    chooseFolder: 'Choose the folder of an unpacked Chrome extension',
    // Begins with a small letter and has no full stop, so it fits behind a colon: “Extension abc
    // could not be downloaded: the download took longer than 30 seconds”.
    timedOut: (seconds: number) => `the download took longer than ${seconds} seconds`,
    noConnection: 'the store can’t be reached, or the connection was lost',
    notUnpacked: (reason: string) => `The extension could not be unpacked (${reason})`,
    incomplete: 'The extension is incomplete; perhaps its download broke off',
    noManifest:
      'There is no manifest.json: choose the folder of an unpacked Chrome extension, or a .crx or .zip file that holds one',
    noObject: 'manifest.json must hold an object',
    unreadableManifest: (path: string, reason: string) => `manifest.json can’t be read (${path}): ${reason}`,
    noSuchPath: (path: string) => `There is no extension at ${path}`,
    unknownKind: 'An extension is a folder with a manifest.json, or a .crx or .zip file',
    noStoreId: 'Paste an extension’s address in the Chrome Web Store, or its id of 32 letters',
    notDownloaded: (id: string, reason: string) => `Extension ${id} could not be downloaded: ${reason}`,
    noPackage:
      'What was downloaded is no extension. Perhaps this one can’t be installed outside the store, or the network blocks it.',
    // Also says that nothing was installed, so it fits only where the package was turned away
    // beforehand.
    notSigned: (id: string) =>
      `The package has no valid signature of the extension ${id} and was not installed`,
    noId: 'The extension’s id is missing',
    // An empty id would leave a gap in the sentence; noId is the text for that.
    notInstalled: (id: string) => `No extension ${id} is installed`,
  },
});

/** Lines of the log, one for each that support looks for: they read the same in every language. */
export const browserExtensionLogTexts = {
  notRemoved: 'removeExtension 失败:',
  notSynchronized: '分区扩展同步失败：',
  notReplaced: '覆盖安装前卸载失败:',
  notLoadedElsewhere: '其他代理分区同步扩展失败:',
  notListed: '读取已加载插件失败:',
};
