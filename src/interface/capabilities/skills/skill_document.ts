interface SkillDocument {
  /** The facts in front of the text, without the description, which the lists show. */
  facts: { key: string; value: string }[];
  body: string;
}

/** A skill's file: a block of facts between lines of three dashes, then its text. */
export function splitSkillDocument(content: string): SkillDocument {
  const [block, front = ''] = /^---\r?\n([\s\S]*?\r?\n)?---(?:\r?\n|$)/.exec(content) ?? [];
  if (block === undefined) return { facts: [], body: content };
  const facts = front
    .split(/\r?\n/)
    .filter((line) => line.trim() !== '' && !/^\s*description\s*:/i.test(line))
    .map((line) => {
      const colon = line.indexOf(':');
      return colon > 0
        ? { key: line.slice(0, colon).trim(), value: line.slice(colon + 1).trim() }
        : { key: line.trim(), value: '' };
    });
  return { facts, body: content.slice(block.length) };
}
