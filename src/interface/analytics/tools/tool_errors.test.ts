/*
 * Runs summarizeToolError on typical error texts and compares the headline, the command, the root
 * cause and whether there is more to unfold. Each row gives a name, the raw error and these four
 * results in that order.
 */
import { expect, test } from 'vitest';
import { summarizeToolError } from './tool_errors';

/**
 * Short wordings that reveal which cause was recognised and which part of the error was passed to
 * it.
 */
const texts = {
  refusedBySafety: 'refused',
  timeout: (duration: string) => `timeout ${duration}`,
  forbiddenCommand: (command: string) => `forbidden ${command}`,
};
/**
 * Must vanish from the headline and end the command, while the exit code on the line after it is
 * kept.
 */
const stack = '\n    at exec (node:child_process:421:12)';

test.each([
  ['nothing', '  ', ['—', null, null, false]],
  ['one line', 'No such file', ['No such file', null, null, false]],
  [
    'a failed command with its stack',
    `Command failed: curl localhost:8080/x${stack}\nexit code 7`,
    ['Command failed: curl localhost:8080/x exit code 7', 'curl localhost:8080/x', 'Exit 7', true],
  ],
  [
    'a refusal beside a longer message',
    '403 {"message":"The request could not be served","error":{"message":"Blocked: \\"x\\""}}',
    ['Blocked: "x"', null, null, true],
  ],
  [
    'JSON within JSON',
    '[NOT_FOUND] {\\"message\\":\\"gone\\"} exit code 1',
    ['gone', null, 'NOT_FOUND', true],
  ],
  [
    'a time-out with captured output',
    'command=npm test  cwd=/w\nKilled, timed out after 30s\n[Last stdout before timeout]:\n one\n two\n[Last stderr before timeout]:\nno',
    ['Killed, timed out after 30s [Last stdout before timeout]: one two', 'npm test', 'timeout 30s', true],
  ],
  [
    'a time-out that was silent',
    'timed out after 5s\n[Last stdout before timeout]:\n[Last stderr before timeout]:\nno',
    ['timed out after 5s', null, 'timeout 5s', true],
  ],
  [
    'a command that isn’t allowed',
    "Prohibited command 'rm -rf'",
    ["Prohibited command 'rm -rf'", null, 'forbidden rm -rf', false],
  ],
])('sums up %s', (_, error, [headline, commandPreview, rootCauseTag, hasMore]) => {
  // The full text isn't compared. In the silent time-out the headline has no excerpt, because
  // nothing stands between the two markers.
  expect(summarizeToolError(error, texts)).toMatchObject({ headline, commandPreview, rootCauseTag, hasMore });
});
