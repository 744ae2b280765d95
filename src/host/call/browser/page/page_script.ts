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

/**
 * Runs scripts that name elements. The names are numbers, and every hundred of them belongs to one document alone, also
 * while several are read at once: so a name from an earlier answer never means something else.
 */
export class ElementNames {
  /** Those that no document has needed yet. */
  private readonly freeHundreds: number[] = [];
  private usedHundreds = 0;

  async runInPage<Input, Answer>(
    view: Pick<ViewPort, 'runScript'>,
    script: (tools: PageTools, input: Input) => Answer,
    input: Input,
  ): Promise<Awaited<Answer>> {
    const hundred = this.freeHundreds.pop() ?? this.usedHundreds;
    this.usedHundreds = Math.max(this.usedHundreds, hundred + 1);
    const result = await view.runScript(
      `(async (tools) => ({ answer: await (${script})(tools, ${JSON.stringify(input)}), isTaken: tools.isHundredTaken() }))(
        (${createPageTools})(globalThis, ${hundred}))`,
    );
    // The function above has made it.
    const { answer, isTaken } = result as { answer: Awaited<Answer>; isTaken: boolean };
    if (!isTaken) this.freeHundreds.push(hundred);
    return answer;
  }
}
