import type { ViewPort } from '../../../../platform/view_port';
import { createPageTools, type PageTools } from './page_tools';

/**
 * Runs a function in the page, beside the page's own scripts and out of their reach. It goes there as its
 * source text, so it may use nothing but its two arguments; only what JSON can carry comes back.
 */
export async function runInPage<Input, Answer>(
  view: Pick<ViewPort, 'runScript'>,
  script: (tools: PageTools, input: Input) => Answer,
  input: Input,
): Promise<Awaited<Answer>> {
  // The function itself has given the answer, so it is of the function's type.
  return (await view.runScript(buildPageScript(script, input))) as Awaited<Answer>;
}

export function buildPageScript<Input>(
  script: (tools: PageTools, input: Input) => unknown,
  input: Input,
): string {
  return `(${script})((${createPageTools})(globalThis), ${JSON.stringify(input) ?? 'undefined'})`;
}

/** More than one script names. */
const NAMES_AT_ONCE = 100;

/**
 * Runs scripts that name elements. The numbers go on from page to page and from tab to tab, also while several are
 * read at once, so that a name from an earlier answer never means something else.
 */
export class ElementNames {
  private lastNumber = 0;
  private running = 0;

  async runInPage<Input, Answer>(
    view: Pick<ViewPort, 'runScript'>,
    script: (tools: PageTools, input: Input) => Answer,
    input: Input,
  ): Promise<Awaited<Answer>> {
    const start = this.lastNumber + this.running * NAMES_AT_ONCE;
    let end = start + NAMES_AT_ONCE;
    this.running += 1;
    try {
      const result = await view.runScript(
        `(async (tools) => ({ answer: await (${script})(tools, ${JSON.stringify(input)}), lastNumber: tools.refs.last }))(
          (${createPageTools})(globalThis, ${start}))`,
      );
      const { answer, lastNumber } = result as { answer: Awaited<Answer>; lastNumber: number };
      end = lastNumber;
      return answer;
    } finally {
      this.running -= 1;
      this.lastNumber = Math.max(this.lastNumber, end);
    }
  }
}
