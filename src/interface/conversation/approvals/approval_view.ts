import { parseRecord, recordOf } from '../../../shared/api/json_record';
import type { ApprovalDecision } from '../../../shared/api/sessions/types';
import type { ToolApprovalPart } from '../../messages/records/chat_message';
import { argumentsText } from '../../messages/tool_text';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import { showControls } from '../../texts/visible_controls';
import { extractProposedDiff, type ToolDiffModel } from '../../tool_cards/diff/tool_diff';
import { readProposedChange } from './proposed_change';

/** `ended`: the turn was over before the user had decided. */
type ApprovalState = 'pending' | 'approved' | 'denied' | 'ended';

export function approvalStateOf({ state, approvalDecision }: ToolApprovalPart): ApprovalState {
  if (state === 'canceled') return 'ended';
  if (approvalDecision) return approvalDecision;
  switch (state) {
    case 'pending_approval':
    case 'denied':
    case 'approved':
      return state === 'pending_approval' ? 'pending' : state;
    case 'success':
      return 'approved';
    default:
      return 'ended';
  }
}

/** The user's word on a call, for whoever sends it. */
export function makeApprovalDecision(
  { id, callId, runId, approvalId }: ToolApprovalPart,
  decision: ApprovalDecision['decision'],
): ApprovalDecision {
  const call = callId || id;
  return { callId: call, decision, runId: runId ?? '', approvalId: approvalId || call };
}

/**
 * The call that the user decides about: the change of a file, and every argument that it doesn't show. They stand as
 * they are: what looks like a secret may be a command, and would be written or run, too.
 */
export function describeCall({ name, argumentsJson, target }: ToolApprovalPart): {
  change?: ToolDiffModel;
  remarks: readonly BilingualText[];
  text: string;
} {
  const input = parseRecord(argumentsJson);
  if (!input) return { remarks: [], text: showControls(argumentsJson.trim()) };
  const { diff, remarks, others } = readProposedChange(recordOf(target), input) ?? {
    remarks: [],
    others: input,
    ...extractProposedDiff(name, input),
  };
  return { change: diff, remarks, text: showControls(argumentsText(others)) };
}

/** The messenger from which a call comes that somebody has caused there. */
export function messengerOf({ sessionId = '' }: ToolApprovalPart): string | undefined {
  if (!sessionId.startsWith('im_channel_')) return undefined;
  if (sessionId.includes('wecom')) return inLocale({ zh: '企业微信 IM', en: 'WeCom' });
  if (sessionId.includes('feishu')) return inLocale({ zh: '飞书 IM', en: 'Feishu' });
  return inLocale({ zh: '外部 IM 频道', en: 'External chat' });
}
