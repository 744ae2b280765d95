/*
 * Gathers what an approval question can tell about its browser action from the part's target, the
 * tab nested in it and the call's arguments. Each field is searched for on its own, so one preview
 * may mix these sources.
 */
import { type JsonRecord, parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import type { ToolApprovalPart } from '../../messages/records/chat_message';

/** The target of a browser action that waits for approval. */
interface ApprovalTargetPreview {
  reason?: string;
  driver?: string;
  browserName?: string;
  tabTitle?: string;
  tabUrl?: string;
  tabId?: string;
}

export function describeApprovalTarget(
  part?: ToolApprovalPart,
  argumentsPreview?: string,
): ApprovalTargetPreview | undefined {
  const target = recordOf(part?.target);
  const tab = recordOf(target.tab);
  // The preview serves only when the part's own arguments are empty text; text that yields no
  // record counts as an empty one.
  const input = parseRecord(part?.argumentsJson || argumentsPreview || '') ?? {};
  // Sources are tried in the order given, and blank text is passed over: a target title of spaces
  // gives way to the tab's title.
  const first = (...sources: [record: JsonRecord, ...names: string[]][]) =>
    sources.map(([record, ...names]) => textOf(record, ...names).trim()).find(Boolean);
  const preview: ApprovalTargetPreview = {
    reason: first([{ reason: part?.reason }, 'reason'], [target, 'reason'], [input, 'reason']),
    driver: first([target, 'driver'], [input, 'driver']),
    browserName: first(
      [target, 'browserName', 'browser_name'],
      [input, 'browserName', 'browser_name', 'browser'],
    ),
    tabTitle: first([target, 'tabTitle', 'tab_title', 'title'], [tab, 'title'], [input, 'tabTitle', 'title']),
    tabUrl: first([target, 'tabUrl', 'tab_url', 'url'], [tab, 'url'], [input, 'tabUrl', 'url']),
    tabId: first([target, 'tabId', 'tab_id'], [tab, 'tabId', 'tab_id'], [input, 'tabId', 'tab_id']),
  };
  // Without a single filled field there is no preview at all.
  return Object.values(preview).some(Boolean) ? preview : undefined;
}
