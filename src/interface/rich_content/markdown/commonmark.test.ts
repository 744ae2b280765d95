import { tests } from 'commonmark-spec';
import { decodeHTML } from 'entities';
import { expect, test } from 'vitest';
import { decodePercent } from '../../../shared/addresses';
import { parseMarkdown } from './markdown_parser';
import type { MarkdownNode, MarkdownNodes } from './markdown_tree';

/** Examples that read otherwise here, and are meant to. */
const wantedDifferences = [
  // Raw HTML is filtered and always closed; comments, instructions and dangerous elements are gone.
  ...[
    31, 151, 152, 153, 154, 156, 157, 158, 159, 162, 163, 164, 165, 169, 170, 171, 172, 176, 177, 178, 179,
    182, 183, 190, 191, 308, 309, 475, 630,
  ],
  // Arithmetic and names keep their asterisks and underscores.
  ...[355, 356, 429, 389, 399, 406, 425, 426, 456, 462, 465, 468],
  // A definition that leads nowhere is a text like "[Todo]: later".
  ...[194, 195, 200, 203, 204],
  // A bold text may stand right beside other words.
  ...[380, 476, 480],
  // Addresses are links without any marks, and lead nowhere under an unknown scheme.
  ...[500, 598, 599, 601, 602, 608, 611, 612],
  // A reference to no character.
  28,
];

const marks = {
  strong: 'strong',
  emphasis: 'em',
  deletion: 'del',
  quote: 'blockquote',
  paragraph: 'p',
} as const;
const toHtml = (nodes: MarkdownNodes): string => nodes.map(nodeToHtml).join('');

/** In the form of the examples, as `normalize` leaves them. */
function nodeToHtml(node: MarkdownNode): string {
  if (typeof node === 'string') return node;
  switch (node.type) {
    case 'strong':
    case 'emphasis':
    case 'deletion':
    case 'quote':
    case 'paragraph':
      return `<${marks[node.type]}>${toHtml(node.children)}</${marks[node.type]}>`;
    case 'heading':
      return `<h${node.depth}>${toHtml(node.children)}</h${node.depth}>`;
    case 'break':
      return '<br />';
    case 'rule':
      return '<hr />';
    case 'code':
      return `<pre><code${node.language && ` class="language-${node.language}"`}>${node.text}</code></pre>`;
    case 'codespan':
      return `<code>${node.text}</code>`;
    case 'link':
      return `<a href="${node.href}"${node.title && ` title="${node.title}"`}>${toHtml(node.children)}</a>`;
    case 'image':
      return `<img src="${node.href}" alt="${node.alt}"${node.title && ` title="${node.title}"`} />`;
    case 'list': {
      const start = (node.start ?? 1) === 1 ? '' : ` start="${node.start}"`;
      const items = node.items.map(({ children }) => `<li>${toHtml(children)}</li>`).join('');
      return node.start === null ? `<ul>${items}</ul>` : `<ol${start}>${items}</ol>`;
    }
    case 'html':
      return `<${node.tag}>${toHtml(node.children)}</${node.tag}>`;
    default:
      throw new Error(`No example has a node of the type ${node.type}.`);
  }
}

/** Without what the page draws alike: white space, the paragraphs of list entries, single line breaks. */
const normalize = (html: string): string =>
  html
    .replace(/(?:%[\dA-F]{2})+/g, decodePercent)
    .replace(/<\/?p>|<br \/>/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/ ?(<\/?(?:li|ul|ol|blockquote|h\d|hr|pre)\b[^>]*>(?:<code[^>]*>)?) ?/g, '$1')
    .replace(/ ?<\/code><\/pre>/g, '</code></pre>')
    .trim();

test('reads the published examples of the syntax as they are meant', () => {
  const readsAlike = ({ markdown, html }: (typeof tests)[number]) => {
    const [source = '', wanted = ''] = [markdown, html].map((text) => text.replaceAll('→', '\t'));
    return normalize(toHtml(parseMarkdown(source))) === normalize(decodeHTML(wanted));
  };
  const different = tests.filter((example) => !readsAlike(example)).map(({ number }) => number);
  expect(different).toEqual(wantedDifferences.toSorted((left, right) => left - right));
});
