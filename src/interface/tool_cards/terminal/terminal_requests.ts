import { findRequest } from '../../data/bridge_operation';
import type { LiveAnswer } from './terminal_view';

/** The user's action on a running command: writes a line, or presses a key. */
export type TerminalAction = { line: string } | 'enter' | 'interrupt';

const SHELL_TOOL = '@tessarin.core:shell.run';
/** How long the daemon waits for output before it answers. */
const YIELD_MS = 2500;

function fieldsOf(action: TerminalAction) {
  if (action === 'enter') return { keys: ['enter'] };
  if (action === 'interrupt') return { keys: ['ctrl+c'], signal: 'SIGINT' };
  return { input: `${action.line}\n` };
}

/** Answers what the command wrote since; nothing when it told nothing. */
export async function sendToTerminal(
  execId: string,
  action: TerminalAction,
): Promise<LiveAnswer | undefined> {
  const runTool = findRequest('runTool');
  const answer = await runTool?.({
    tool: SHELL_TOOL,
    arguments: { execId, ...fieldsOf(action), yield_ms: YIELD_MS },
  });
  // A refusal may come with an empty output.
  if (answer?.success === false) throw new Error(answer.errorMessage);
  return answer && 'output' in answer ? { output: answer.output } : undefined;
}
