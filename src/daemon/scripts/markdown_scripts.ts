/*
 * Holds samples of what an answer can contain, in Chinese and English, and the scripts that say
 * them. A script takes the wording for the language of its scene and hands it to the agent in one
 * piece. The picture is made differently: it is attached first, and the text then points to the
 * address that this gives.
 */
import type { Wording } from '../common/language';
import { samplePicture } from '../projects/sample_picture';
import type { Scene, Script } from './script';

/**
 * The backslashes before the backticks serve the template literal and don't reach the Markdown.
 */
const prose: Wording = {
  zh: `## 标题与正文

正文可以有**粗体**、*斜体*、~~删除线~~、\`行内代码\`和[链接](https://example.com/)。表情短码也能用 :rocket:

> [!TIP]
> 提示块用来强调重要的内容。

1. 第一步
2. 第二步
   - 嵌套的要点
- [x] 已完成
- [ ] 未完成

这里有一个脚注[^1]。

[^1]: 脚注的内容。`,
  en: `## Headings and prose

Prose can be **bold**, *slanted*, ~~struck out~~, \`code\` or [a link](https://example.com/). Short codes work, too :rocket:

> [!TIP]
> A callout stresses what matters.

1. The first step
2. The second step
   - a point of its own
- [x] done
- [ ] to do

Here is a footnote[^1].

[^1]: What the footnote says.`,
};

/**
 * The colons in the second row align the columns left, right and centre.
 */
const table: Wording = {
  zh: `| 季度 | 收入 | 增长 |
|:---|---:|:---:|
| 一季度 | 1,200 | 4% |
| 二季度 | 1,380 | 15% |
| 三季度 | 1,455 | 5% |`,
  en: `| Quarter | Income | Growth |
|:---|---:|:---:|
| First | 1,200 | 4% |
| Second | 1,380 | 15% |
| Third | 1,455 | 5% |`,
};

const code: Wording = {
  zh: `\`\`\`ts
/** 斐波那契数列的前 count 项。 */
function fibonacci(count: number): number[] {
  const numbers = [0, 1];
  while (numbers.length < count) numbers.push((numbers.at(-1) ?? 0) + (numbers.at(-2) ?? 0));
  return numbers.slice(0, count);
}
\`\`\``,
  en: `\`\`\`ts
/** The first numbers of the Fibonacci series. */
function fibonacci(count: number): number[] {
  const numbers = [0, 1];
  while (numbers.length < count) numbers.push((numbers.at(-1) ?? 0) + (numbers.at(-2) ?? 0));
  return numbers.slice(0, count);
}
\`\`\``,
};

/**
 * Backslashes are doubled so that one of each pair is left for the formula.
 */
const math: Wording = {
  zh: `勾股定理是 $a^2 + b^2 = c^2$，高斯积分是：

$$
\\int_{-\\infty}^{\\infty} e^{-x^2} \\, dx = \\sqrt{\\pi}
$$`,
  en: `The theorem of Pythagoras is $a^2 + b^2 = c^2$; the Gaussian integral is:

$$
\\int_{-\\infty}^{\\infty} e^{-x^2} \\, dx = \\sqrt{\\pi}
$$`,
};

const diagram: Wording = {
  zh: `\`\`\`mermaid
flowchart LR
  A[消息] --> B{需要工具?}
  B -- 是 --> C[调用工具] --> D[回答]
  B -- 否 --> D
\`\`\``,
  en: `\`\`\`mermaid
flowchart LR
  A[Message] --> B{Needs a tool?}
  B -- yes --> C[Call the tool] --> D[Answer]
  B -- no --> D
\`\`\``,
};

/**
 * In these quoted strings \n is a real line break, which puts the opening and closing colons on
 * lines of their own. No word asks for the card by itself; it appears in the combined answer.
 */
const card: Wording = {
  zh: ':::openui\nroot = character_card("林晚", "灯塔看守人")\n:::',
  en: ':::openui\nroot = character_card("Wren", "Keeper of the lighthouse")\n:::',
};

/**
 * Every call attaches the picture anew and returns Markdown that shows it, with a description in
 * the language of the scene.
 */
function picture({ agent, word }: Scene): string {
  const address = agent.attach({ name: 'landscape.png', mimeType: 'image/png', bytes: samplePicture });
  return `![${word({ zh: '山丘上的太阳', en: 'The sun above the hills' })}](${address})`;
}

/**
 * Makes the play function for a fixed text; nothing is chosen or said until the script is played.
 */
const saying =
  (wording: Wording): Script['play'] =>
  ({ agent, word }) =>
    agent.say(word(wording));

/**
 * The function findCue puts the words of a script into a regular expression as they are, so a word
 * must not hold signs that mean something there.
 */
export const markdownScripts: readonly Script[] = [
  {
    word: { zh: '排版', en: 'markdown' },
    shows: { zh: '下面各种内容合在一个回答里', en: 'all of the following in one answer' },
    // All samples go into one answer, with blank lines between them so that each begins a block of
    // its own.
    async play(scene) {
      const samples = [prose, table, code, math, diagram, card].map(scene.word);
      await scene.agent.say([...samples, picture(scene)].join('\n\n'));
    },
  },
  {
    word: { zh: '表格', en: 'table' },
    shows: { zh: '表格', en: 'a table' },
    play: saying(table),
  },
  {
    word: { zh: '代码', en: 'code' },
    shows: { zh: '带高亮的代码', en: 'highlighted code' },
    play: saying(code),
  },
  {
    word: { zh: '公式', en: 'math' },
    shows: { zh: '行内与独立的公式', en: 'formulas, in a line and on their own' },
    play: saying(math),
  },
  {
    word: { zh: '图表', en: 'diagram' },
    shows: { zh: '流程图', en: 'a flow chart' },
    play: saying(diagram),
  },
  {
    word: { zh: '图片', en: 'image' },
    shows: { zh: '作为附件保存的图片', en: 'a picture that is kept as an attachment' },
    // The argument is worked out first, so the attachment exists before the agent speaks of it.
    play: (scene) => scene.agent.say(picture(scene)),
  },
];
