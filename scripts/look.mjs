// npm run look -- '#route' picture.png [--theme dark] [--locale en-US] [--size 1280x840] [--wait selector]
// [--eval expression]: a picture of one screen of the built application.
import { parseArgs } from 'node:util';
import { setUp } from './setup.mjs';

const usage = `npm run look -- '#route' picture.png [options]
  --theme light|dark|system     the theme (system)
  --locale zh-CN|en-US          the language (zh-CN)
  --size 1280x840               the page's size
  --wait <selector>             wait for this element first
  --eval <expression>           print the awaited value of an expression in the page as JSON;
                                tessarinEcho(value) sends a value to the host and back`;

function fail(message) {
  console.error(message);
  process.exit(1);
}

const options = {
  theme: { type: 'string', default: 'system' },
  locale: { type: 'string', default: 'zh-CN' },
  size: { type: 'string', default: '1280x840' },
  wait: { type: 'string' },
  eval: { type: 'string' },
};
let values;
let positionals;
try {
  // The parentheses are needed because a statement that begins with a brace would be read as a
  // block. An unknown option or a missing value throws, and the reason is printed above the usage.
  ({ values, positionals } = parseArgs({ options, allowPositionals: true }));
} catch (error) {
  fail(`${error.message}\n${usage}`);
}
const [route, picture] = positionals;
/**
 * For "1280x840" the groups hold "1280" and "840"; "1280" alone gives null and ends in the usage
 * text.
 */
const size = /^(\d+)x(\d+)$/.exec(values.size);
if (!route?.startsWith('#') || !picture || !size) fail(usage);

// Later steps find the browser through this variable. The imports below wait for setUp because it
// may first have to install the packages that they load.
process.env.TESSARIN_BROWSER_PATH = setUp();
const { buildChanged } = await import('./build.mjs');
const { launchApplication, waitUntilQuiet } = await import('./launch_application.mjs');
await buildChanged({ withTestBuild: true });

const application = await launchApplication({ isTestBuild: true });
const problems = [];
try {
  const { page } = application;
  await page.setViewport({ width: Number(size[1]), height: Number(size[2]) });
  // The values are stored in the page itself, so this can only happen once it is open; the reload
  // below lets it start with them and with the new route.
  await page.evaluate(
    (theme, locale, hash) => {
      localStorage.setItem('kyt.theme', theme);
      localStorage.setItem('tessarin-locale', locale);
      location.hash = hash;
    },
    values.theme,
    values.locale,
    route,
  );
  // Listening starts before the reload so that errors during that start are caught. One is enough
  // for exit code 1, even when the picture was written.
  page.on('console', (line) => {
    if (line.type() === 'error') problems.push(line.text());
  });
  page.on('pageerror', (error) => problems.push(error.stack ?? error.message));
  await page.reload({ waitUntil: 'load' });
  if (values.wait) await page.waitForSelector(values.wait, { visible: true, timeout: 20_000 });
  await waitUntilQuiet(page);
  if (values.eval) {
    // The async wrapper lets the expression use await: "1 + 1" prints 2. A value without a JSON
    // form, such as undefined, is printed as the word.
    const value = await page.evaluate(`(async () => (${values.eval}))()`);
    console.log(JSON.stringify(value, null, 2) ?? 'undefined');
    // The expression may have changed the page, so it has to settle again before the picture.
    await waitUntilQuiet(page);
  }
  await page.screenshot({ path: picture });
} catch (error) {
  problems.push(error.message);
} finally {
  // Must come before process.exit below, which would not wait for the host to end or its temporary
  // folder to be removed.
  await application.stop();
}
for (const problem of problems) console.error(problem);
process.exit(problems.length > 0 ? 1 : 0);
