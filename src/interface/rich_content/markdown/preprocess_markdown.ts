/** A fence up to its end or, while it is still open, the end of the text; or code within a line. */
export const CODE =
  /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,})[^\n]*(?:\n(?![ \t>]*\1)[^\n]*)*(?:\n[^\n]*|$)|`+[^`\n]+`+/gm;

const SKILL_TAG =
  /(?<=^|[\s([<])#(@[\w.-]+:[\w-]+|[a-z][a-z0-9-]*_[a-z0-9_-]+)(?=$|[\s.,!?;:)\]>，。！？；：])/gm;

/** Stands before the blanks of a line, which the lexer would take away. */
export const INDENT = '\ue000';
/** Keeps the blanks of lines that nobody has fenced as code. In lists and quotes they mean something. */
function keepIndents(text: string): string {
  let isAfterBlankLine = false;
  let hasMeaning = false;
  const lines = text.split('\n').map((line, index) => {
    if (isAfterBlankLine) hasMeaning = /^(?: {4}|\t)/.test(line);
    hasMeaning ||= /^\s*(?:[-*+>|]|\d+[.)])(?:\s|$)/.test(line);
    const isKept = index > 0 && !isAfterBlankLine && !hasMeaning && /^[ \t]+\S/.test(line);
    isAfterBlankLine = index > 0 && line.trim() === '';
    return isKept ? INDENT + line : line;
  });
  return lines.join('\n');
}

const linkSkills = (text: string): string =>
  text.replace(SKILL_TAG, (_, tag: string) => `[${tag.replace(/^@[^:]*:/, '')}](tessarin-skill://${tag})`);

/** Rewrites what the lexer would misread. Code stays as it is. */
export function preprocessMarkdown(source: string, isTyped = false): string {
  const prepare = (text: string) => linkSkills(isTyped ? keepIndents(text) : text);
  let result = '';
  let end = 0;
  for (const { 0: code, index } of source.matchAll(CODE)) {
    result += prepare(source.slice(end, index)) + code;
    end = index + code.length;
  }
  return result + prepare(source.slice(end));
}
