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
