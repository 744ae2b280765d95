import { createRoot } from 'react-dom/client';
import '../../src/interface/design/design.css';
import { Markdown } from '../../src/interface/rich_content/markdown/markdown';

const LENGTH = 20_000;
/** Faster than people read: the text is through in ten seconds. */
const CHARACTERS_A_SECOND = 2_000;
const CHUNK_MS = 50;

const section = (number: number) => `## 第 ${number} 步 Step ${number}

守护进程把**流式事件**送到页面，the interface draws only \`the last block\` of a [message](https://example.com/docs)。
后面的段落不会让前面的内容重画，公式 $a_${number}^2 + b^2$ 也一样。

- 读取配置并检查
- Start the turn and follow its events
  - nested entry

| 名称 | 值 |
| --- | --: |
| step | ${number} |

\`\`\`ts
const step = ${number};
if (step > 3) await next({ step, retries: 2 });
\`\`\`

`;
const answer = Array.from({ length: 80 }, (_, index) => section(index + 1))
  .join('')
  .slice(0, LENGTH);

/** The page's work for each frame: what its callbacks do, and what they leave to be done at once. */
function recordFrames(): number[] {
  const durations: number[] = [];
  const request = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (callback) =>
    request((time) => {
      const start = performance.now();
      callback(time);
      queueMicrotask(() => durations.push(performance.now() - start));
    });
  return durations;
}

/** Elements put into or taken out of blocks that stand well above the end. Code gets its colours there. */
function countRedraws(root: Element): () => number {
  let count = 0;
  new MutationObserver((changes) => {
    const blocks = root.firstElementChild;
    const recent = [...(blocks?.children ?? [])].slice(-6);
    count += changes.filter(
      ({ target }) =>
        target !== blocks &&
        blocks?.contains(target) &&
        !recent.some((block) => block.contains(target)) &&
        !(target instanceof Element && target.closest('pre, .math-formula')),
    ).length;
  }).observe(root, { childList: true, subtree: true });
  return () => count;
}

export interface MessageStreamResult {
  /** Work in ms, frame by frame. */
  frames: number[];
  seconds: number;
  redraws: number;
}

async function measureMessageStream(): Promise<MessageStreamResult> {
  const page = document.getElementById('app');
  if (!page) throw new Error('The page has no element "app".');
  const root = createRoot(page);
  const frames = recordFrames();
  const redraws = countRedraws(page);
  const start = performance.now();
  let length = 0;
  while (length < LENGTH) {
    length = Math.min(LENGTH, Math.round(((performance.now() - start) / 1000) * CHARACTERS_A_SECOND));
    root.render(<Markdown text={answer.slice(0, length)} streaming streamId="answer" />);
    await new Promise((resolve) => setTimeout(resolve, CHUNK_MS));
  }
  return { frames, seconds: (performance.now() - start) / 1000, redraws: redraws() };
}

Object.assign(window, { measureMessageStream });
