/** Colours, cursor movements, window titles and the like, which a command writes for a real terminal. */
const CONTROL_SEQUENCES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
  /\u001b(?:\[[0-?]*[ -/]*[@-~]?|\][^\u0007\u001b]*(?:\u0007|\u001b\\)?|[ -/]*[0-~])/g;

/** A text as a terminal would leave it on its screen: without control sequences, progress lines at their last state. */
export function readTerminalText(text: string): string {
  const plain = text.includes('\u001b') ? text.replace(CONTROL_SEQUENCES, '') : text;
  if (!plain.includes('\r')) return plain;
  return plain
    .split('\n')
    .map((line) => line.split('\r').findLast(Boolean) ?? '')
    .join('\n');
}
