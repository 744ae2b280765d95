/*
 * Builds a Markdown text from one feedback item: a heading, a list of fields, then a section for
 * each longer text that has content. The labels and separators come from the given texts, so the
 * report follows their language.
 */
import type { Formats } from '../../texts/formats';
import { describeTool } from '../tools/tool_identity';
import type { FeedbackItem } from './feedback_items';
import { feedbackErrorCodes, splitNumberedItems } from './feedback_text';
import { type FeedbackTexts, feedbackStatusLabel } from './feedback_texts';

/** The item as Markdown, to be sent to whoever can help. */
export function buildFeedbackDiagnosticMarkdown(
  item: FeedbackItem,
  texts: FeedbackTexts,
  { formatCallTime }: Formats,
): string {
  const { report } = texts;
  const { canonical, shortName } = describeTool(item.toolName);
  const category = item.category?.trim();
  const codes = feedbackErrorCodes(item).map((code) => `\`${code}\``);
  const field = (name: string, value: string) => `- **${name}**${report.colon}${value}`;
  // Yields no lines at all for a text without items, so no heading stands alone. A text without
  // numbers becomes item 1, since its empty ordinal falls back to the position.
  const section = (name: string, text: string | undefined): string[] => {
    const items = splitNumberedItems(text);
    const lines = items.map(({ ordinal, text: line }, index) => `${ordinal || index + 1}. ${line}`);
    return lines.length > 0 ? ['', `### ${name}`, '', ...lines] : [];
  };
  // A blank title gives way to the tool's short name, a blank category drops its line, and missing
  // codes show a dash.
  return [
    `## ${report.heading}${item.title.trim() || shortName}`,
    '',
    field(report.id, `\`${item.feedbackId}\``),
    field(report.tool, `\`${canonical}\``),
    field(report.status, feedbackStatusLabel(texts, item.status)),
    ...(category ? [field(report.category, category)] : []),
    field(report.createdAt, formatCallTime(item.createdAtUnixMs)),
    field(report.codes, codes.join(report.listSeparator) || '—'),
    ...section(report.problem, item.problem),
    ...section(report.suggestion, item.suggestion),
    ...section(report.resolution, item.resolution),
  ].join('\n');
}
