/*
 * Gives a fixed set of tools a verb in two languages, an icon and a target text.
 * describeLabelledTool looks the name up, picks the normal or the failed wording and runs the
 * entry's reader on the call; any other name yields undefined. Readers that put several arguments
 * together are made by composed, which hands them a function that looks up one argument at a time.
 * The language is chosen on each call, not when the table is built.
 */
import type { ToolIconName } from '../../messages/names/tool_icons';
import { truncateValue } from '../../messages/tool_text';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import { argument, type DescribedCall, pickArgument, type ReadTarget } from './call_arguments';
import type { CallSubject } from './known_tools';

interface LabelledTool {
  verb: BilingualText;
  /**
   * A wording of its own, not the verb with a suffix: 'Stage 1 · Extract messages' fails as
   * 'Extract messages failed', without the stage.
   */
  failed: BilingualText;
  iconName: ToolIconName;
  readTarget: ReadTarget;
}

/**
 * Has to stand above the table, which calls it while the module loads; a const can't be used
 * before its line. composed is a function declaration and may follow.
 */
const longArgument =
  (names: string): ReadTarget =>
  (call) =>
    truncateValue(pickArgument(call, names), 65);

/** What agents do in a project group, and how they turn what was said into memory. */
const labelledTools: Readonly<Record<string, LabelledTool>> = {
  create_task: {
    verb: { zh: '创建任务', en: 'Create task' },
    failed: { zh: '创建任务失败', en: 'Create task failed' },
    iconName: 'folder-plus',
    readTarget: argument('title name task'),
  },
  assign_task: {
    verb: { zh: '指派任务', en: 'Assign task' },
    failed: { zh: '指派任务失败', en: 'Assign task failed' },
    iconName: 'sparkles',
    readTarget: composed((read) => {
      const position = read('position role');
      // The brackets appear only with a position: 'Planner' and 'lead' give 'Planner (lead)',
      // 'Planner' alone stays as it is.
      return read('expertName assignee expertId') + (position && ` (${position})`);
    }),
  },
  emit_event: {
    verb: { zh: '发送事件', en: 'Emit event' },
    failed: { zh: '发送事件失败', en: 'Emit event failed' },
    iconName: 'external-link',
    readTarget: argument('summary eventType channel'),
  },
  track_status: {
    verb: { zh: '状态跟踪', en: 'Track status' },
    failed: { zh: '状态跟踪失败', en: 'Track status failed' },
    iconName: 'clock',
    readTarget: composed((read) => {
      const phase = read('phase detail');
      // A state 'blocked' with the phase 'tests' reads 'blocked · tests'; without a phase the dot
      // goes too.
      return read('status state') + (phase && ` · ${phase}`);
    }),
  },
  update_self_profile: {
    verb: { zh: '自我设定', en: 'Update own profile' },
    failed: { zh: '自我设定失败', en: 'Update own profile failed' },
    iconName: 'layers',
    readTarget: composed((read) => [read('name'), read('signature')].filter(Boolean).join(' · ')),
  },
  appoint_position: {
    verb: { zh: '动态任命', en: 'Appoint' },
    failed: { zh: '动态任命失败', en: 'Appoint failed' },
    iconName: 'sparkles',
    readTarget: composed((read) => {
      const person = read('expertName name agentId');
      const position = read('position newPosition role');
      if (!position) return person;
      // The whole phrase is written once for each language, since the words around the two values
      // differ.
      return inLocale({ zh: `${person} 担任「${position}」`, en: `${person} as ${position}` });
    }),
  },
  tag_peer_agent: {
    verb: { zh: '互贴标签', en: 'Tag agent' },
    failed: { zh: '互贴标签失败', en: 'Tag agent failed' },
    iconName: 'layers',
    readTarget: composed((read) => {
      const from = read('fromName by');
      // The arrow belongs to the sender and goes with it: by 'A', to 'B' and label 'fast' give 'A
      // → B fast', and without a sender 'B fast'.
      return `${from && `${from} → `}${read('targetName expertName to')} ${read('tag label')}`;
    }),
  },
  request_recruitment: {
    verb: { zh: '提招募需求', en: 'Request recruitment' },
    failed: { zh: '提招募需求失败', en: 'Request recruitment failed' },
    iconName: 'folder-plus',
    readTarget: composed((read) => {
      const role = read('role position specialty');
      const reason = read('reason gap');
      // The spacing differs by language. In English 'tester' and 'no coverage' give 'tester · no
      // coverage'; in Chinese the closing bracket already sets the role apart, so no space
      // precedes the dot.
      return (
        inLocale({ zh: `需「${role}」`, en: role }) +
        (reason && inLocale({ zh: `· ${reason}`, en: ` · ${reason}` }))
      );
    }),
  },
  distill_session_messages: {
    verb: { zh: '阶段 1 · 会话消息提取', en: 'Stage 1 · Extract messages' },
    failed: { zh: '提取会话消息失败', en: 'Extract messages failed' },
    iconName: 'file-text',
    readTarget: longArgument('summary source'),
  },
  consolidate_episodic_memory: {
    verb: { zh: '阶段 2 · 沉淀情景记忆', en: 'Stage 2 · Save episodic memory' },
    failed: { zh: '情景记忆沉淀失败', en: 'Save episodic memory failed' },
    iconName: 'clock',
    readTarget: longArgument('episodic summary'),
  },
  consolidate_semantic_memory: {
    verb: { zh: '阶段 3 · 沉淀语义记忆', en: 'Stage 3 · Save semantic memory' },
    failed: { zh: '语义记忆沉淀失败', en: 'Save semantic memory failed' },
    iconName: 'sparkles',
    readTarget: longArgument('semantic summary'),
  },
  consolidate_procedural_memory: {
    verb: { zh: '阶段 4 · 沉淀程序性记忆', en: 'Stage 4 · Save procedural memory' },
    failed: { zh: '程序性记忆沉淀失败', en: 'Save procedural memory failed' },
    iconName: 'layers',
    readTarget: longArgument('procedural summary'),
  },
};

/**
 * Makes a reader from a function that joins arguments. The read it passes in always returns a
 * string, with '' for a missing or null argument, so the entries can test a part with && and add
 * to it freely. The cut is made once, on the joined text, and may therefore fall in the last part.
 */
function composed(compose: (read: (names: string) => string) => string): ReadTarget {
  return (call) => truncateValue(compose((names) => String(pickArgument(call, names) ?? '')));
}

export function describeLabelledTool(
  call: DescribedCall,
  failed: boolean,
): (CallSubject & { verb: string }) | undefined {
  // Tool names come from outside the table. A plain lookup of a name like 'constructor' would find
  // what every object inherits and take it for an entry.
  if (!Object.hasOwn(labelledTools, call.name)) return undefined;
  const tool = labelledTools[call.name];
  // hasOwn has already ruled out a missing entry, but it doesn't narrow the type of the lookup;
  // this check does.
  return (
    tool && {
      verb: inLocale(failed ? tool.failed : tool.verb),
      iconName: tool.iconName,
      target: tool.readTarget(call),
    }
  );
}
