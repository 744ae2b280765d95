import type { HighlightAnswer, HighlightQuestion } from './highlight_worker';

/** What more than this becomes would hold up the page. */
const MAX_LENGTH = 60_000;
/** Code of nothing but signs becomes much more than other code. */
const MAX_MARKUP_LENGTH = 500_000;
/** Some texts keep the rules of a language busy for minutes. */
const LONGEST_MS = 5000;

const startWorker = () => new Worker(new URL('./highlight_worker.ts', import.meta.url), { type: 'module' });

// It takes longer to start than a conversation to open, so it doesn't wait for the first code.
let worker: Worker | undefined = startWorker();
let lastAnswer: Promise<unknown> = Promise.resolve();

function ask(question: HighlightQuestion): Promise<string> {
  worker ??= startWorker();
  const asked = worker;
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      asked.terminate();
      worker = undefined;
      reject(new Error('The code takes too long.'));
    }, LONGEST_MS);
    asked.onmessage = ({ data }: MessageEvent<HighlightAnswer>) => {
      clearTimeout(timer);
      if (data === null) reject(new Error(`Unknown language: ${question.language}`));
      else if (data.length > MAX_MARKUP_LENGTH) reject(new Error('The code has too many words.'));
      else resolve(data);
    };
    asked.postMessage(question);
  });
}

/**
 * The code as the highlighter's own markup around escaped text; rejects a language that nobody knows. It is worked out
 * beside the page, one code after the other.
 */
export async function highlightCode(code: string, language: string): Promise<string> {
  if (code.length > MAX_LENGTH) throw new Error('The code is too long.');
  const answer = lastAnswer.then(() => ask({ code, language }));
  lastAnswer = answer.catch(() => {});
  return answer;
}
