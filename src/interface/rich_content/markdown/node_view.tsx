/*
 * Turns a tree of markdown nodes into React elements. NodeList passes strings through and gives
 * elements to NodeView, which picks the output by type and hands nested children back to NodeList,
 * so the two call each other down to the leaves. Along the way isInner tells blocks to leave the
 * text direction to an outer one, while two contexts carry what holds for a whole block or
 * message. NodeView is memoised on the node object, so unchanged parts of a growing text must keep
 * their identity, which reuseUnchanged in the tree module provides.
 */
import { createContext, createElement, memo, type ReactNode, useContext } from 'react';
import { useInLocale } from '../../texts/bilingual_text';
import { AsWritten } from '../as_written';
import { CodeBlock } from '../code/code_block';
import { DiagramBlock } from '../diagrams/diagram_block';
import { HtmlAnchor } from '../elements/html_anchor';
import { IdentifierChip } from '../elements/identifier_chip';
import { MarkdownAlert } from '../elements/markdown_alert';
import { MarkdownMedia } from '../elements/markdown_media';
import { reachableScroller } from '../elements/reachable_scroller';
import { fetchedPart } from '../fetched_part';
import { MarkdownLink } from '../links/markdown_link';
import { MathFormula } from '../math/math_formula';
import { StreamTypewriterText } from './fresh_text';
import { RowsOfBlock } from './growing_rows';
import type { ListItem, MarkdownElement, MarkdownNodes, TableCell } from './markdown_tree';

/** Whether the block around may still grow: what is open in it then waits for its end. */
export const GrowingBlock = createContext(false);

/** Agents rule off their answers more than a conversation can bear. */
export const WithoutRules = createContext(false);

/**
 * An outer block takes its direction from its text: Arabic and Hebrew begin at the right, with their marks. What is in
 * it has none of its own, or the outer one could not count it.
 */
const directionOf = (isInner: boolean) => (isInner ? undefined : 'auto');

/**
 * Works for types that have a union member to themselves: 'list' gives the list's shape, but
 * 'strong' gives never, because its member shares four names.
 */
type ElementOf<Type extends MarkdownElement['type']> = Extract<MarkdownElement, { type: Type }>;

interface InnerProps {
  /** Whether it stands in a list, a quote or the like. */
  isInner: boolean;
}

const marks = { strong: 'strong', emphasis: 'em', deletion: 'del' } as const;
const headings = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'] as const;
/**
 * React throws when a void element is given children, even a NodeList that would draw nothing.
 */
const VOID_TAGS = new Set(['br', 'col', 'hr', 'wbr']);

function TaskListItem({
  isDone,
  number,
  children,
}: Pick<ListItem, 'number'> & { isDone: boolean; children: ReactNode }) {
  // The hook needs a component of its own, since MarkdownList makes its items in a callback that
  // runs once per entry.
  const inLocale = useInLocale();
  const label = isDone ? inLocale({ zh: '已完成', en: 'Done' }) : inLocale({ zh: '未完成', en: 'Not done' });
  return (
    <li value={number} className="task-list-item" data-testid="markdown-task-item" data-checked={isDone}>
      <input type="checkbox" checked={isDone} disabled aria-label={label} />
      {children}
    </li>
  );
}

function MarkdownList({ start, isLoose, isContinued, items, isInner }: ElementOf<'list'> & InnerProps) {
  const toItem = ({ isDone, number, children }: ListItem, index: number) => {
    const content = <NodeList nodes={children} isInner />;
    // Compares with undefined because false is a task too, one not yet done. Without a number, the
    // browser goes on counting by itself.
    return isDone === undefined ? (
      <li key={index} value={number}>
        {content}
      </li>
    ) : (
      <TaskListItem key={index} isDone={isDone} number={number}>
        {content}
      </TaskListItem>
    );
  };
  // Inside the callbacks start and end are a range of entries, end excluded, and hide the list's
  // own start. If entries 0 to 10 of a list from 1 are undrawn, the room is 17em high and raises
  // the counter by 10, so the next entry still shows 11.
  const entries = (
    <RowsOfBlock
      rowCount={items.length}
      countLines={() => 1}
      draw={({ start, end }) => items.slice(start, end).map(toItem)}
      drawRoom={({ start, end }) => (
        // Counts for the entries that it stands for.
        <li
          data-undrawn-rows
          style={{
            height: `${(end - start) * 1.7}em`,
            listStyle: 'none',
            counterIncrement: `list-item ${end - start}`,
          }}
        />
      )}
    />
  );
  // React would write a false data attribute out as "false", which a selector for its mere
  // presence would match; undefined leaves it away.
  const attributes = {
    dir: directionOf(isInner),
    'data-spacing': isLoose ? 'loose' : undefined,
    'data-continued': isContinued || undefined,
  };
  // Only null means bullets: a list that starts at 0 is still a numbered one.
  return start === null ? (
    <ul {...attributes}>{entries}</ul>
  ) : (
    <ol start={start} {...attributes}>
      {entries}
    </ol>
  );
}

/**
 * While a table grows, a finished row is skipped as long as its cells are the same array as
 * before.
 */
const TableRow = memo(function TableRow({ cells, Cell }: { cells: readonly TableCell[]; Cell: 'th' | 'td' }) {
  return (
    <tr>
      {cells.map(({ align, children }, index) => (
        <Cell key={index} align={align ?? undefined}>
          <NodeList nodes={children} />
        </Cell>
      ))}
    </tr>
  );
});

/** Each may be a formula, which takes the page as long as a paragraph. */
const LINES_A_CELL = 1.25;

/**
 * A continued table still draws its header, hidden from screen readers, so that the columns can
 * keep their widths. A row of 4 columns counts as 5 lines, and 20 undrawn rows take 50em.
 */
function MarkdownTable({ header, isContinued, rows }: ElementOf<'table'>) {
  return (
    <div
      ref={reachableScroller}
      className="markdown-table"
      dir="auto"
      data-continued={isContinued}
      data-testid="markdown-table-wrap"
    >
      <table>
        <thead aria-hidden={isContinued}>
          <TableRow cells={header} Cell="th" />
        </thead>
        <tbody>
          <RowsOfBlock
            rowCount={rows.length}
            countLines={() => header.length * LINES_A_CELL}
            draw={({ start, end }) =>
              rows.slice(start, end).map((cells, index) => <TableRow key={index} cells={cells} Cell="td" />)
            }
            drawRoom={({ start, end }) => (
              <tr data-undrawn-rows style={{ height: `${(end - start) * 2.5}em` }} />
            )}
          />
        </tbody>
      </table>
    </div>
  );
}

/**
 * Shared by the definition and the reference to it, which must agree. The reference encodes it for
 * the address, `a b` becoming `#footnote-a%20b`, and the browser decodes it to find the id.
 */
const footnoteId = (label: string) => `footnote-${label}`;

function Footnotes({ definitions }: ElementOf<'footnotes'>) {
  return (
    <section className="markdown-footnotes">
      {definitions.map(({ label, children }) => (
        <div key={label} id={footnoteId(label)}>
          <span>{label}</span>
          <div dir="auto">
            <NodeList nodes={children} isInner />
          </div>
        </div>
      ))}
    </section>
  );
}

/**
 * Tag and attributes are used as they come, so they must have been filtered before they enter the
 * tree.
 */
function HtmlElement({ tag, attributes, children }: ElementOf<'html'>) {
  if (VOID_TAGS.has(tag)) return createElement(tag, attributes);
  const content = <NodeList nodes={children} />;
  return tag === 'a' ? (
    <HtmlAnchor attributes={attributes}>{content}</HtmlAnchor>
  ) : (
    createElement(tag, attributes, content)
  );
}

/**
 * A fence that was never closed counts as open only while its block may grow; afterwards it is
 * treated as finished. A language that becomes `mermaid` in mid-stream switches the component, so
 * React mounts the block anew.
 */
function CodeNode({ text, language, isOpen }: ElementOf<'code'>) {
  const isGrowing = useContext(GrowingBlock);
  const Block = /^(?:mermaid|svg)$/i.test(language) ? DiagramBlock : CodeBlock;
  return <Block code={text} language={language} isOpen={isGrowing && isOpen} />;
}

/** Few messages have such cards. */
const OpenUIBlock = fetchedPart(() => import('../generative_ui/openui_block'));

/**
 * Reading the context here rather than in NodeView keeps a change of it from drawing all the nodes
 * again.
 */
function OpenUiNode({ text, isOpen }: ElementOf<'openui'>) {
  const isGrowing = useContext(GrowingBlock);
  return <OpenUIBlock text={text} isOpen={isGrowing && isOpen} />;
}

function Heading({ depth, id, isRuled, children, isInner }: ElementOf<'heading'> & InnerProps) {
  // The hook stands first so that it runs on every render, whatever isRuled is.
  const isText = useContext(WithoutRules) && isRuled;
  // A depth beyond 6 falls back to h6.
  const Tag = headings[depth - 1] ?? 'h6';
  const content = <NodeList nodes={children} />;
  const dir = directionOf(isInner);
  return isText ? (
    <p dir={dir}>{content}</p>
  ) : (
    <Tag id={id || undefined} dir={dir}>
      {content}
    </Tag>
  );
}

const Rule = () => !useContext(WithoutRules) && <hr />;

/** Drawn again only when its node is another one. */
const NodeView = memo(function NodeView({ node, isInner }: { node: MarkdownElement } & InnerProps) {
  // There is no default, so a new type in MarkdownElement needs its own case here.
  switch (node.type) {
    case 'freshText':
      return <StreamTypewriterText text={node.text} />;
    // A resource may bring block elements, which HTML doesn't allow within a p, hence the div.
    case 'paragraph': {
      const content = <NodeList nodes={node.children} />;
      const attributes = { dir: directionOf(isInner), 'data-continued': node.isContinued || undefined };
      return node.hasResource ? (
        <div className="resource-block-wrapper" {...attributes}>
          {content}
        </div>
      ) : (
        <p {...attributes}>{content}</p>
      );
    }
    case 'heading':
      return <Heading {...node} isInner={isInner} />;
    case 'strong':
    case 'emphasis':
    case 'deletion': {
      const Mark = marks[node.type];
      return (
        <Mark>
          <NodeList nodes={node.children} />
        </Mark>
      );
    }
    case 'quote':
      return (
        <blockquote dir={directionOf(isInner)}>
          <NodeList nodes={node.children} isInner />
        </blockquote>
      );
    case 'break':
      return <br />;
    case 'rule':
      return <Rule />;
    // With a direction of its own, code reads left to right in an Arabic sentence and has no say
    // in that paragraph's direction.
    case 'codespan':
      return <code dir="ltr">{node.text}</code>;
    case 'asWritten':
      return <AsWritten text={node.text} />;
    case 'identifier':
      return <IdentifierChip identifier={node.text} />;
    case 'code':
      return <CodeNode {...node} />;
    case 'math':
      return <MathFormula text={node.text} isDisplay={node.isDisplay} />;
    case 'openui':
      return <OpenUiNode {...node} />;
    case 'list':
      return <MarkdownList {...node} isInner={isInner} />;
    case 'table':
      return <MarkdownTable {...node} />;
    // Unlike in a quote, the children aren't marked as inner, so each paragraph finds its own
    // direction.
    case 'alert':
      return (
        <MarkdownAlert alertKind={node.alertKind}>
          <NodeList nodes={node.children} />
        </MarkdownAlert>
      );
    // An element is truthy even when it draws nothing, so a link without children passes false
    // instead of an empty NodeList.
    case 'link':
      return (
        <MarkdownLink href={node.href} title={node.title} text={node.text}>
          {node.children.length > 0 && <NodeList nodes={node.children} />}
        </MarkdownLink>
      );
    case 'image':
      return <MarkdownMedia href={node.href} title={node.title} alt={node.alt} />;
    case 'htmlMedia':
      return <MarkdownMedia href={node.src} alt={node.alt} kind={node.tag} />;
    case 'footnoteReference':
      return (
        <sup>
          <a href={`#${encodeURIComponent(footnoteId(node.label))}`}>{node.label}</a>
        </sup>
      );
    case 'footnotes':
      return <Footnotes {...node} />;
    case 'html':
      return <HtmlElement {...node} />;
  }
});

/**
 * Keys are positions, which suits a text that grows at its end: earlier nodes keep theirs. A node
 * inserted further up would shift all that follow.
 */
export function NodeList({ nodes, isInner = false }: { nodes: MarkdownNodes } & Partial<InnerProps>) {
  return nodes.map((node, index) =>
    typeof node === 'string' ? node : <NodeView key={index} node={node} isInner={isInner} />,
  );
}
