/** Changes a text line by line, or drops lines by answering null, but leaves fenced code as it is. */
export function changeProse(text: string, change: (line: string, index: number) => string | null): string {
  const lines: string[] = [];
  let closing: RegExp | null = null;
  text.split('\n').forEach((line, index) => {
    if (closing) {
      if (closing.test(line)) closing = null;
      lines.push(line);
      return;
    }
    const [, fence] = /^ {0,3}(`{3,}|~{3,})/.exec(line) ?? [];
    if (fence) closing = new RegExp(`^ {0,3}${fence[0]}{${fence.length},}[ \\t]*$`);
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

const THEMATIC_BREAK = /^\s*(?:-{3,}|\*{3,}|_{3,})\s*$/;

/** Agents rule off their answers more than a conversation can bear. */
export function withoutThematicBreaks(text: string, isStreaming: boolean): string {
  // Two of three marks: what is shown must not have to be taken back with the third.
  const source = isStreaming ? text.replace(/(^|\n)[ \t]*[-*_]{1,2}$/, '$1') : text;
  if (!/^\s*([-*_])\1\1/m.test(source)) return source;
  return changeProse(source, (line) => (THEMATIC_BREAK.test(line) ? '' : line));
}

/** People number their points "1)", "2)" right below a sentence, where markdown sees no list. */
export function withNumberedLists(text: string): string {
  return changeProse(text, (line, index) =>
    index === 0 ? line : line.replace(/^(\d+)\)(?:\s+|$)/, (_, number: string) => `\n${number}. `),
  );
}
