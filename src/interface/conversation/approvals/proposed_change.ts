/*
 * Turns the daemon's comparison of a file into what an approval shows: a diff, remarks on what the
 * rows can't tell, and the arguments that remain to be listed. The comparison is checked field by
 * field first; if it doesn't have the expected form, the result is undefined and the caller works
 * from the arguments alone.
 */
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import type { DiffRow, FileChange } from '../../../shared/api/sessions/types';
import { textOfRows } from '../../../shared/line_comparison';
import type { BilingualText } from '../../texts/bilingual_text';
import { counted } from '../../texts/counted';
import { formatBytes } from '../../texts/formats';
import { diffLanguageFor } from '../../tool_cards/diff/diff_languages';
import { countRows } from '../../tool_cards/diff/diff_rows';
import type { ToolDiffModel } from '../../tool_cards/diff/tool_diff';

/**
 * A null is refused, and with it the whole file change.
 */
const isOptionalNumber = (value: unknown) => value === undefined || typeof value === 'number';

const isRow = (row: unknown): row is DiffRow =>
  isRecord(row) &&
  ['hunk', 'meta', 'context', 'add', 'remove'].includes(String(row.kind)) &&
  typeof row.text === 'string' &&
  isOptionalNumber(row.oldLine) &&
  isOptionalNumber(row.newLine);

/**
 * One malformed row rejects everything, so a diff is never shown with some of its rows missing for
 * that reason.
 */
const isFileChange = (value: unknown): value is FileChange & JsonRecord =>
  isRecord(value) &&
  typeof value.path === 'string' &&
  Array.isArray(value.rows) &&
  value.rows.every(isRow) &&
  typeof value.omittedLines === 'number' &&
  typeof value.changedEndings === 'number' &&
  ['string', 'undefined'].includes(typeof value.patch) &&
  isOptionalNumber(value.replacedBytes);

export interface ProposedChange {
  diff?: ToolDiffModel;
  /** Remarks on what the lines don't tell. */
  remarks: readonly BilingualText[];
  /** The arguments that it doesn't show. */
  others: JsonRecord;
}

/**
 * `diff` is not among them: a call that sends its own diff has it listed as an argument.
 */
const CONTENT_NAMES = ['content', 'old_text', 'new_text'];

/** The change to a file, where the daemon has compared it; the arguments alone tell only what is sent. */
export function readProposedChange(target: JsonRecord, input: JsonRecord): ProposedChange | undefined {
  const { fileChange } = target;
  if (!isFileChange(fileChange)) return undefined;
  const { path, rows, omittedLines, patch } = fileChange;
  // With rows and nothing omitted, `path`, `old_text` and `new_text` all vanish from the list.
  // Without rows `path` stays, since no diff names the file. A single omitted line keeps every
  // argument.
  const isShown = (name: string) =>
    omittedLines === 0 && (CONTENT_NAMES.includes(name) || (name === 'path' && rows.length > 0));
  // Only rows are known here, not the full texts, so both texts are null and the unified diff is
  // put together from the rows unless a patch came along.
  const diff: ToolDiffModel = {
    ...countRows(rows),
    path,
    language: diffLanguageFor(path),
    oldText: null,
    newText: null,
    unifiedDiff:
      patch ??
      textOfRows([{ kind: 'meta', text: `--- ${path}` }, { kind: 'meta', text: `+++ ${path}` }, ...rows]),
    status: 'proposed',
    errorText: null,
  };
  return {
    ...(rows.length > 0 && { diff }),
    remarks: remarksOn(fileChange),
    others: Object.fromEntries(Object.entries(input).filter(([name]) => !isShown(name))),
  };
}

function remarksOn({ rows, omittedLines, changedEndings, replacedBytes }: FileChange): BilingualText[] {
  const remarks: BilingualText[] = [];
  if (replacedBytes !== undefined) {
    const size = formatBytes(replacedBytes);
    remarks.push({
      zh: `文件现有的全部内容（${size}）都将被替换，无法以文本显示。`,
      en: `All that the file holds now (${size}) is replaced. It can’t be shown as text.`,
    });
  }
  if (changedEndings > 0) {
    remarks.push({
      zh: `有 ${changedEndings} 行仅更改换行符。`,
      en: `Only the line break changes in ${counted(changedEndings, 'line')}.`,
    });
  }
  if (omittedLines > 0) {
    remarks.push({
      zh: `更改过多，另有 ${omittedLines} 行未列出。`,
      en: `${counted(omittedLines, 'more changed line')} can’t be listed: the change is too long.`,
    });
  }
  // Has to come last: it holds only if none of the remarks above applies.
  if (rows.length === 0 && remarks.length === 0)
    remarks.push({ zh: '没有任何行更改。', en: 'No line changes.' });
  return remarks;
}
