/** A fence up to its end or, while it is still open, the end of the text; or code within a line. */
const CODE =
  /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,})[^\n]*(?:\n(?![ \t>]*\1)[^\n]*)*(?:\n[^\n]*|$)|`+[^`\n]+`+/gm;

const SCRIPT = /<script\b[^>]*>[\s\S]*?<\/script>/gi;
/** Chinese text right after an address would be taken for a part of it. */
const ADDRESS_BEFORE_CHINESE =
  /(?<![([<])(https?:\/\/[\w\-.~:/?#[\]@!$&'*+,;=%]+)(?=[\u3000-\u303f\u4e00-\u9fff\uff00-\uffef])/g;
const SKILL_TAG =
  /(?<=^|[\s([<])#(@[\w.-]+:[\w-]+|[a-z][a-z0-9-]*_[a-z0-9_-]+)(?=$|[\s.,!?;:)\]>，。！？；：])/gm;

function preprocessProse(text: string): string {
  return text
    .replace(SCRIPT, '')
    .replace(ADDRESS_BEFORE_CHINESE, '$1 ')
    .replace(SKILL_TAG, (_, tag: string) => `[${tag.replace(/^@[^:]*:/, '')}](tessarin-skill://${tag})`);
}

/** Rewrites what the lexer would misread. Code stays as it is. */
export function preprocessMarkdown(source: string): string {
  let result = '';
  let end = 0;
  for (const { 0: code, index } of source.matchAll(CODE)) {
    result += preprocessProse(source.slice(end, index)) + code;
    end = index + code.length;
  }
  return result + preprocessProse(source.slice(end));
}
