/** Changes a text line by line, or drops lines by answering null, but leaves fenced code as it is. */
function changeProse(text: string, change: (line: string, index: number) => string | null): string {
  const lines: string[] = [];
  let closing: RegExp | null = null;
  text.split('\n').forEach((line, index) => {
    if (closing) {
      if (closing.test(line)) closing = null;
      lines.push(line);
      return;
    }
    // Code in a list's entry is indented, or stands behind the entry's mark.
    const [, fence] = /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,})/.exec(line) ?? [];
    if (fence) closing = new RegExp(`^[ \\t>]*${fence[0]}{${fence.length},}[ \\t]*$`);
    const changed = fence ? line : change(line, index);
    if (changed !== null) lines.push(changed);
  });
  return lines.join('\n');
}

/** Reasoning comes with many blank lines, which would only make it long. */
export function formatReasoningText(text: string): string {
  const lines = text.replace(/\r\n?/g, '\n');
  return changeProse(lines, (line) => (/^[ \t]*$/.test(line) ? null : line)).replace(/^\n+|\n+$/g, '');
}

/** People number their points "1)", "2)" right below a sentence, where markdown sees no list. */
export function withNumberedLists(text: string): string {
  if (!/^\d+\)/m.test(text)) return text;
  return changeProse(text, (line, index) =>
    index === 0 ? line : line.replace(/^(\d+)\)(?:\s+|$)/, (_, number: string) => `\n${number}. `),
  );
}
