/** Name and emoji in turn. */
const TABLE = `
  rocket 🚀  white_check_mark ✅  heavy_check_mark ✔️  x ❌  warning ⚠️  sparkles ✨  fire 🔥  tada 🎉
  bug 🐛  bulb 💡  memo 📝  thumbsup 👍  +1 👍  thumbsdown 👎  -1 👎  heart ❤️  star ⭐  zap ⚡  eyes 👀
  thinking 🤔  100 💯  smile 😄  laughing 😆  wink 😉  sob 😭  clap 👏  pray 🙏  muscle 💪  wave 👋  ok_hand 👌
  point_right 👉  point_left 👈  point_up ☝️  point_down 👇  raised_hands 🙌  hammer 🔨  wrench 🔧
  hammer_and_wrench 🛠️  gear ⚙️  package 📦  link 🔗  lock 🔒  unlock 🔓  key 🔑  mag 🔍  mag_right 🔎
  chart_with_upwards_trend 📈  chart_with_downwards_trend 📉  bar_chart 📊  clipboard 📋  pushpin 📌
  round_pushpin 📍  bell 🔔  no_bell 🔕  hourglass ⌛  hourglass_flowing_sand ⏳  stopwatch ⏱️
  alarm_clock ⏰  calendar 📅  folder 📁  file_folder 📂  page_facing_up 📄  book 📖  books 📚  bookmark 🔖
  label 🏷️  trophy 🏆  medal_sports 🏅  dart 🎯  shield 🛡️  construction 🚧  rotating_light 🚨
  checkered_flag 🏁  recycle ♻️  infinity ♾️  info ℹ️  information_source ℹ️  question ❓  exclamation ❗
`;

const EMOJI_SHORTCODES: ReadonlyMap<string, string> = new Map(
  [...TABLE.matchAll(/(\S+) (\S+)/g)].map(([, name = '', emoji = '']) => [name, emoji]),
);

const names = [...EMOJI_SHORTCODES.keys()].map((name) => name.replace('+', '\\+')).join('|');
/** One or several in a row. Between words and numbers, colons mean something else: `gcc: warning: …`, `12:100:13`. */
const SHORTCODES = new RegExp(`(?<![\\w:])(?::(?:${names}):)+(?![\\w:])`, 'gi');

/** Puts the emoji in place of their names; other texts between colons stay. */
export function replaceEmojiShortcodes(text: string): string {
  if (!text.includes(':')) return text;
  return text.replace(SHORTCODES, (codes) =>
    codes.replace(/:([^:]+):/g, (_, name: string) => EMOJI_SHORTCODES.get(name.toLowerCase()) ?? ''),
  );
}
