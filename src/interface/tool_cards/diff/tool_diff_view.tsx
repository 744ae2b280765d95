/*
 * Draws the change of one file as a card: a header with path, status, counts and copy buttons, and
 * below it the rows, or a text when there are none. The rows are folded and their odd characters
 * made visible once, then each version of the file is highlighted as one joined text. The
 * resulting markup finds its way back to a row by the identity of the row object, so the same
 * objects have to reach both the highlighting and the drawing. Whether a long diff is expanded is
 * kept under the call's id.
 */
import { Check, Copy } from 'lucide-react';
import { memo, useMemo } from 'react';
import type { DiffRow } from '../../../shared/api/sessions/types';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { mergeClasses } from '../../design/merge_classes';
import { ScrollBox } from '../../design/scroll_box';
import { AsWritten } from '../../rich_content/as_written';
import { useHighlightedCode } from '../../rich_content/code/use_highlighted_code';
import { useCopy } from '../../stores/use_copy';
import { type BilingualText, useInLocale } from '../../texts/bilingual_text';
import { enUs } from '../../texts/en_us/catalog';
import { useMessages } from '../../texts/message_formatter';
import { blankLinesText, foldGaps, showControls, showName } from '../../texts/visible_controls';
import { zhCn } from '../../texts/zh_cn/catalog';
import { type FoldedRow, foldBlankRows } from './diff_rows';
import { patchOf } from './line_diff';
import { linesOfMarkup } from './markup_lines';
import '../../rich_content/code/code_card.css';
import './tool_diff.css';
import type { DiffStatus, ToolDiffModel } from './tool_diff';

/**
 * Two limits, so that the button is worth pressing: 400 rows are shown whole, while 401 are cut to
 * 300 and the button offers the other 101.
 */
const MAX_ROWS = 400;
const FIRST_ROWS = 300;

/**
 * The Record type makes the compiler ask for an entry here and in the colours when a status is
 * added.
 */
const statusLabels: Record<DiffStatus, BilingualText> = {
  proposed: { zh: '提议', en: 'Proposed' },
  success: { zh: '已应用', en: 'Applied' },
  running: { zh: zhCn.chat.executionRunning, en: enUs.chat.executionRunning },
  failed: { zh: zhCn.chat.executionFailed, en: enUs.chat.executionFailed },
  'parse-error': { zh: '解析失败', en: 'Unreadable' },
};
const statusColours: Record<DiffStatus, string> = {
  proposed: 'text-muted-foreground',
  success: 'text-success-foreground-aa',
  running: 'text-warning-foreground-aa',
  failed: 'text-destructive-text',
  'parse-error': 'text-destructive-text',
};

interface ToolDiffViewProps {
  /**
   * Names the kept flag that remembers the expansion.
   */
  callId: string;
  model: ToolDiffModel;
  className?: string;
  /**
   * Replaces the text of the diff button only; the source button has its own.
   */
  copyLabel?: string;
  /**
   * Replaces the text that either copy button shows after its press.
   */
  copiedLabel?: string;
}

/** The change of a file, line by line. */
export function ToolDiffView({ callId, model, className, copyLabel, copiedLabel }: ToolDiffViewProps) {
  const t = useMessages();
  const inLocale = useInLocale();
  // One state for both buttons: it holds the name of what was copied, so the check mark appears on
  // the button that was pressed.
  const { copied, copy } = useCopy<'diff' | 'source'>();
  const copiedText = copiedLabel ?? t('common.copied');
  // Copying the source takes the new text and falls back to the old one on null. An empty new text
  // still counts, so a file that was emptied copies as empty and not as its former content.
  const { status, additions, deletions, oldText, newText, unifiedDiff } = model;
  // The title and the data attribute carry this shown name too. When it is empty, just the visible
  // label falls back to a fixed text.
  const path = showName(model.path);
  // Without rows the body shows the first of these that isn't empty: the raw diff, the error text,
  // a fixed sentence.
  return (
    <div
      className={mergeClasses('overflow-hidden rounded-md border border-border-subtle bg-card', className)}
      data-testid="tool-diff-block"
      data-diff-status={status}
      data-diff-path={path}
    >
      <div className="flex flex-wrap items-center gap-item-gap border-border-subtle border-b px-card-pad-sm py-stack text-2xs">
        <span
          className="tool-diff-path min-w-none truncate font-mono text-foreground"
          title={path}
          data-testid="tool-diff-path"
        >
          {path || inLocale({ zh: '未命名文件', en: 'Unnamed file' })}
        </span>
        <span className={statusColours[status]} data-testid="tool-diff-status">
          {inLocale(statusLabels[status])}
        </span>
        {additions > 0 && (
          <span className="text-success-foreground-aa tabular-nums" data-testid="tool-diff-additions">
            +{additions}
          </span>
        )}
        {deletions > 0 && (
          <span className="text-destructive-text tabular-nums" data-testid="tool-diff-deletions">
            −{deletions}
          </span>
        )}
        <span className="flex-1" />
        <CopyButton
          testId="tool-diff-copy"
          isCopied={copied === 'diff'}
          label={
            copied === 'diff' ? copiedText : (copyLabel ?? inLocale({ zh: '复制原始 diff', en: 'Copy diff' }))
          }
          onClick={() => copy('diff', patchOf(model))}
        />
        {(oldText !== null || newText !== null) && (
          <CopyButton
            testId="tool-diff-copy-source"
            isCopied={copied === 'source'}
            label={copied === 'source' ? copiedText : inLocale({ zh: '复制源码', en: 'Copy source' })}
            onClick={() => copy('source', newText ?? oldText ?? '')}
          />
        )}
      </div>
      {model.rows.length > 0 ? (
        <DiffRows callId={callId} model={model} />
      ) : (
        <ScrollBox className="p-card-pad-sm text-destructive-text">
          {unifiedDiff ||
            model.errorText ||
            inLocale({ zh: '无法解析变更内容', en: 'The change can’t be read' })}
        </ScrollBox>
      )}
    </div>
  );
}

interface CopyButtonProps {
  testId: string;
  /**
   * Chosen by the parent, which also swaps the label, so icon and text change together.
   */
  isCopied: boolean;
  label: string;
  onClick: () => void;
}

function CopyButton({ testId, isCopied, label, onClick }: CopyButtonProps) {
  const Icon = isCopied ? Check : Copy;
  return (
    <button
      type="button"
      className="flex items-center gap-stack rounded-sm text-muted-foreground transition-colors hover:text-foreground"
      data-testid={testId}
      onClick={onClick}
    >
      <Icon aria-hidden className="size-icon-2xs" />
      {label}
    </button>
  );
}

/** The highlighted lines of one version of the file: a comment that ends in the old one may go on in the new one. */
function useVersion(rows: readonly DiffRow[], change: 'add' | 'remove', language: string) {
  // Context rows belong to both versions. Hunk and meta rows belong to neither, so they have no
  // entry in the map and are drawn as plain text.
  const lines = useMemo(
    () => rows.filter(({ kind }) => kind === change || kind === 'context'),
    [rows, change],
  );
  // Row n becomes line n of the code, and the markup is matched by that index. A line break inside
  // a row's text would shift the markup of the rows after it.
  const code = useMemo(() => lines.map(({ text }) => text).join('\n'), [lines]);
  const html = useHighlightedCode(code, language, false);
  // For the rows remove, add, context the old version holds remove at 0 and context at 1, the new
  // one add at 0 and context at 1. The context row is thus a key in both maps, each with its own
  // markup.
  return useMemo(() => {
    // Until there is markup each row maps to undefined, which DiffLine takes as a request for
    // plain text.
    const markup = html === null ? [] : linesOfMarkup(html);
    return new Map(lines.map((row, index) => [row, markup[index]]));
  }, [html, lines]);
}

function DiffRows({ callId, model }: Pick<ToolDiffViewProps, 'callId' | 'model'>) {
  const inLocale = useInLocale();
  const { language } = model;
  // The spread makes new row objects, and these are the keys of the markup maps. Without the memo
  // each render would make new keys, build both maps again and redraw each line. The texts are
  // changed before highlighting, so a row reads the same with markup and without.
  const rows = useMemo(
    () => foldBlankRows(model.rows).map((row) => ({ ...row, text: foldGaps(showControls(row.text)) })),
    [model.rows],
  );
  const [isExpanded, setExpanded] = useKeptFlag(`diff:${callId}`, false);
  // Both versions are highlighted from all rows, the hidden ones included, so expanding needs no
  // new highlighting.
  const before = useVersion(rows, 'remove', language);
  const after = useVersion(rows, 'add', language);

  // The slice keeps the row objects themselves, so lookups in the maps still succeed. Removed rows
  // look in the old version and the others in the new one.
  const shown = rows.length > MAX_ROWS && !isExpanded ? rows.slice(0, FIRST_ROWS) : rows;
  const hidden = rows.length - shown.length;
  return (
    <ScrollBox data-testid="tool-diff-rows">
      <div className="tool-diff-rows">
        {shown.map((row, index) => (
          <DiffLine key={index} row={row} html={(row.kind === 'remove' ? before : after).get(row)} />
        ))}
      </div>
      {hidden > 0 && (
        <button
          type="button"
          className="sticky left-none w-full px-card-pad-sm py-stack text-left text-2xs text-muted-foreground hover:text-foreground"
          data-testid="tool-diff-expand"
          onClick={() => setExpanded(true)}
        >
          {inLocale({ zh: `展开剩余 ${hidden} 行 Diff`, en: `Show the other ${hidden} lines` })}
        </button>
      )}
    </ScrollBox>
  );
}

/**
 * For reading only: the minus here is the typographic sign, not the hyphen of a patch. Hunk and
 * meta rows have none, as their text is the full line of the diff.
 */
const signs = { add: '+', remove: '−', context: ' ', hunk: '', meta: '' };

/**
 * Expanding passes the rows already on screen the same row and html, so memo can skip them.
 */
const DiffLine = memo(function DiffLine({ row, html }: { row: FoldedRow; html?: string }) {
  const inLocale = useInLocale();
  // A folded row shows its count and ignores text and markup. After that html is tested against
  // undefined, so an empty string still counts as markup. It is inserted unescaped and must
  // therefore be the highlighter's output, not a row's text.
  const { blankLines } = row;
  return (
    <div className="tool-diff-row" data-diff-row={row.kind}>
      <span aria-hidden>{row.oldLine}</span>
      <span aria-hidden>{row.newLine}</span>
      <span aria-hidden>{signs[row.kind]}</span>
      {blankLines ? (
        <code className="tool-diff-fold">{inLocale(blankLinesText(blankLines))}</code>
      ) : html === undefined ? (
        <code>
          <AsWritten text={row.text} />
        </code>
      ) : (
        <code dangerouslySetInnerHTML={{ __html: html }} />
      )}
    </div>
  );
});
