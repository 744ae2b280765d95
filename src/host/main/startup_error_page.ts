import type { AppLocale } from '../../shared/api/locale';

export const BUILD_COMMAND = 'npm run build';

const escapes: readonly [from: string, to: string][] = [
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
  ["'", '&#39;'],
];

/** The part that could not be had: the interface's pages, or a folder or profile without which nothing starts. */
type MissingPart = 'interface' | 'folders';

/** No window has said yet which language it shows, so the page says everything in both. */
const texts: Readonly<Record<AppLocale, { title: string; advice: Record<MissingPart, string> }>> = {
  'zh-CN': {
    title: 'tessarin 启动失败',
    advice: {
      interface: `应用未能加载前端资源。请先执行 <strong>${BUILD_COMMAND}</strong> 后重新启动。`,
      folders: '应用无法使用它的数据文件夹。请解决下面的问题后重新启动。',
    },
  },
  'en-US': {
    title: 'Failed to start tessarin',
    advice: {
      interface: `The application could not load its frontend bundle. Run <strong>${BUILD_COMMAND}</strong> and restart.`,
      folders: 'The application can’t use its data folders. Solve the problem below and start it again.',
    },
  },
};

function escapeHtml(text: string): string {
  return escapes.reduce((escaped, [from, to]) => escaped.replaceAll(from, to), text);
}

/** A page that needs nothing but itself, for a start without an interface to show. */
export function buildStartupErrorPageUrl(missing: MissingPart, message: string): string {
  const page = `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${texts['zh-CN'].title}</title>
<style>
:root { color-scheme: dark; }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #0c0f14; color: #d9dee7; font: 15px/1.7 system-ui, sans-serif; }
main { max-width: 720px; padding: 32px; }
h1 { font-size: 20px; color: #fff; }
pre { white-space: pre-wrap; overflow-wrap: anywhere; padding: 16px; border: 1px solid #2a313d; border-radius: 8px; background: #141922; }
</style>
</head>
<body>
<main>
<h1>${texts['zh-CN'].title} / ${texts['en-US'].title}</h1>
<p>${texts['zh-CN'].advice[missing]}</p>
<p>${texts['en-US'].advice[missing]}</p>
<pre>${escapeHtml(message)}</pre>
</main>
</body>
</html>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
