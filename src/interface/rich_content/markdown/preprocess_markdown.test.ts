/*
 * Runs the Markdown preparation on whole texts and the address filter on single addresses. Each
 * prepared text is compared in full, so code that has to stay as written is checked along with the
 * tags around it.
 */
import { expect, test } from 'vitest';
import { preprocessMarkdown } from './preprocess_markdown';
import { isSafeMarkdownUrl } from './url_filter';

/**
 * The label drops a tag's part up to the colon while the address keeps it, hence the second
 * argument.
 */
const skill = (name: string, id = name) => `[${name}](tessarin-skill://${id})`;

test.each([
  [
    '用 #weekly_report，或 (#@acme.tools:draft)',
    `用 ${skill('weekly_report')}，或 (${skill('draft', '@acme.tools:draft')})`,
  ],
  ['#todo #Some_Tag a#b_c `#in_code`', '#todo #Some_Tag a#b_c `#in_code`'],
  ['```py\n#while_open\n\n#still_code', '```py\n#while_open\n\n#still_code'],
  ['````md\n```\n#a_b\n```\n````\n#a_b', `\`\`\`\`md\n\`\`\`\n#a_b\n\`\`\`\n\`\`\`\`\n${skill('a_b')}`],
])('prepares %j', (source, prepared) => {
  expect(preprocessMarkdown(source)).toBe(prepared);
});

test('keeps only addresses that lead to pages, mail and the application', () => {
  const kept = [
    'docs/a.md',
    'a/b:c',
    'README:12',
    'src.ts:3-14',
    'C:\\me\\a.ts',
    '#x:y',
    '?q=a:b',
    'HTTPS://a.com',
    'mailto:a@b.c',
    'Goal://g1',
    'task://t/artifacts/0/a',
  ];
  const emptied = [
    'javascript:x',
    ' javascript:x',
    'java\tscript:x',
    'data:text/html,x',
    'blob:x',
    'tel:1',
    'localhost:3000',
    'file:x',
    'tessarin-skill://x',
  ];
  expect(kept.map(isSafeMarkdownUrl)).toEqual(kept);
  // A single address let through would leave the joined text non-empty.
  expect(emptied.map(isSafeMarkdownUrl).join('')).toBe('');
});
