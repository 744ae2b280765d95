/*
 * Holds the update wording in both languages and offers it to components as a hook that returns
 * the texts of one of them. The Chinese object sets the shape, and the English one has to match
 * it.
 */
import { createScreenTexts } from '../../texts/screen_texts';

/** The words of the updates for which the catalogs have no key. */
const chinese = {
  startupHint: '随定期检查一同开启或关闭。',
  checking: '正在通过官方更新源检查更新...',
  downloading: '正在通过官方更新源下载更新包...',
  downloadDelta: '下载更新',
  downloadingDeltaNow: '正在下载更新…',
  deltaReady: '更新已下载，可以安装。',
  deltaDamaged: '更新校验失败，请重新下载。',
  notInstalled: (reason: string) => `更新未能安装，请重新下载：${reason}`,
  installNow: '立即重启完成更新',
  installing: '正在重启并安装更新...',
  // The size brings its own punctuation, so null removes the whole clause: '3 MB' gives '仅 3 MB，'
  // before the saving, null only the saving.
  delta: (size: string | null) => `⚡ 增量微更新 (${size ? `仅 ${size}，` : ''}较全量节约 90%+)`,
  downloadingDelta: (size: string | null) => `⚡ 正在高速下载微更组件${size ? ` (仅 ${size})` : ''}...`,
};

/**
 * Typed by the Chinese texts, so a missing key or a function with other parameters fails to
 * compile.
 */
const english: typeof chinese = {
  startupHint: 'Goes with the regular checks.',
  checking: 'Checking for updates via official update source...',
  downloading: 'Downloading update package via official source...',
  downloadDelta: 'Download update',
  downloadingDeltaNow: 'Downloading update…',
  deltaReady: 'The update is ready to install.',
  deltaDamaged: 'The update arrived damaged. Download it again.',
  notInstalled: (reason) => `The update couldn’t be installed. Download it again. (${reason})`,
  installNow: 'Restart to finish updating',
  installing: 'Restarting and installing the update…',
  delta: (size) => `⚡ Small update (${size ? `only ${size}, ` : ''}over 90% less than the full package)`,
  // The space belongs to the optional part, so without a size none is left before the ellipsis.
  downloadingDelta: (size) => `⚡ Downloading the changed parts${size ? ` (only ${size})` : ''}…`,
};

export const { useTexts: useUpdateTexts } = createScreenTexts<typeof chinese>({
  'zh-CN': chinese,
  'en-US': english,
});
