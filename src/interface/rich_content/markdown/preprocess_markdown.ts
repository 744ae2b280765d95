import { DISPLAYED, joinFormulaLines } from './formula_syntax';
import { createLineKeeper } from './typed_lines';

/** A fence up to its end or, while it is still open, the end of the text; or code within a line. */
export const CODE =
  /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,})[^\n]*(?:\n(?![ \t>]*\1)[^\n]*)*(?:\n[^\n]*|$)|`+[^`\n]+`+/gm;
export const CODE_OR_FORMULA = new RegExp(`${CODE.source}|(?<formula>${DISPLAYED.source})`, 'gm');

const SKILL_TAG =
  /(?<=^|[\s([<])#(@[\w.-]+:[\w-]+|[a-z][a-z0-9-]*_[a-z0-9_-]+)(?=$|[\s.,!?;:)\]>，。！？；：])/gm;

const linkSkills = (text: string): string =>
  text.replace(SKILL_TAG, (_, tag: string) => `[${tag.replace(/^@[^:]*:/, '')}](tessarin-skill://${tag})`);

/** Whether there is nothing before it but the marks of lists and quotes. */
const beginsLine = (source: string, index: number): boolean =>
  /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*$/.test(source.slice(source.lastIndexOf('\n', index - 1) + 1, index));

/** Rewrites what the lexer would misread. Code stays as it is. */
export function preprocessMarkdown(source: string, isTyped = false): string {
  const keepLines = isTyped ? createLineKeeper() : (text: string) => text;
  let result = '';
  let end = 0;
  const addProse = (next?: number) => {
    result += linkSkills(keepLines(source.slice(end, next), end === 0 || source[end - 1] === '\n'));
  };
  for (const { 0: found, index, groups } of source.matchAll(CODE_OR_FORMULA)) {
    const piece = groups?.formula ? joinFormulaLines(found, beginsLine(source, index)) : found;
    if (piece === null) continue;
    addProse(index);
    result += piece;
    end = index + found.length;
  }
  addProse();
  return result;
}
