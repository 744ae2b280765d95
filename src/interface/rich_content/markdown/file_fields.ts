/** Up to the next such line everything has to be a field or part of one: some files begin with a rule. */
const FIELDS =
  /^\ufeff?---[ \t]*\r?\n(?=[\p{L}\p{N}_-]+:\s)((?:(?:[^\s:#-][^:\r\n]*:(?:[ \t].*)?|[ \t#}\]-].*|)\r?\n){1,500}?)---[ \t]*(?:\r?\n|$)/u;

/** The text of a Markdown file, whose fields the syntax of answers would take for a heading. */
export const withFieldsAsCode = (text: string): string =>
  text.replace(FIELDS, (_, fields: string) => `~~~~~~ yaml\n${fields}~~~~~~\n\n`);
