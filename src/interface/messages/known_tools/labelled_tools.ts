/*
 * Describes calls of a fixed set of tools by a bilingual verb, an icon and a target read from the
 * arguments. The row is found by its exact name, and its reader then runs on the call; a name
 * without a row gives undefined. A reader either looks up one argument or composes several into a
 * phrase, in which absent arguments count as empty strings.
 */
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import type { ToolIconName } from '../names/tool_icons';
import { truncateValue } from '../tool_text';
import {
  argument,
  type CallSubject,
  type DescribedCall,
  pickArgument,
  type ReadTarget,
} from './call_arguments';

/**
 * Has to stand above the table, which calls it while the module loads, when a const declared
 * further down couldn't be used yet.
 */
const longArgument =
  (names: string): ReadTarget =>
  (call) =>
    truncateValue(pickArgument(call, names), 65);

type LabelledTool = readonly [
  name: string,
  zh: string,
  en: string,
  ToolIconName,
  ReadTarget,
  /** The name of the work in a failure, when the verb doesn't say it well. */
  work?: BilingualText,
];

/** Tools for work in project groups, and for making memories of conversations. */
const labelledTools: readonly LabelledTool[] = [
  ['create_task', '创建任务', 'Create task', 'folder-plus', argument('title name task')],
  [
    'assign_task',
    '指派任务',
    'Assign task',
    'sparkles',
    composed((read) => {
      // With expertName "Ann" and role "lead" the target is "Ann (lead)"; without a position the
      // && yields an empty string and only "Ann" stays.
      const position = read('position role');
      return read('expertName assignee expertId') + (position && ` (${position})`);
    }),
  ],
  ['emit_event', '发送事件', 'Emit event', 'external-link', argument('summary eventType channel')],
  [
    'track_status',
    '状态跟踪',
    'Track status',
    'clock',
    composed((read) => {
      const phase = read('phase detail');
      return read('status state') + (phase && ` · ${phase}`);
    }),
  ],
  [
    'update_self_profile',
    '自我设定',
    'Update own profile',
    'layers',
    composed((read) => [read('name'), read('signature')].filter(Boolean).join(' · ')),
  ],
  [
    'appoint_position',
    '动态任命',
    'Appoint',
    'sparkles',
    composed((read) => {
      const person = read('expertName name agentId');
      const position = read('position newPosition role');
      if (!position) return person;
      return inLocale({ zh: `${person} 担任「${position}」`, en: `${person} as ${position}` });
    }),
  ],
  [
    'tag_peer_agent',
    '互贴标签',
    'Tag agent',
    'layers',
    composed((read) => {
      const from = read('fromName by');
      return `${from && `${from} → `}${read('targetName expertName to')} ${read('tag label')}`;
    }),
  ],
  [
    'request_recruitment',
    '提招募需求',
    'Request recruitment',
    'folder-plus',
    composed((read) => {
      const role = read('role position specialty');
      const reason = read('reason gap');
      return (
        inLocale({ zh: `需「${role}」`, en: role }) +
        (reason && inLocale({ zh: `· ${reason}`, en: ` · ${reason}` }))
      );
    }),
  ],
  [
    'distill_session_messages',
    '阶段 1 · 会话消息提取',
    'Stage 1 · Extract messages',
    'file-text',
    longArgument('summary source'),
    { zh: '提取会话消息', en: 'Extract messages' },
  ],
  [
    'consolidate_episodic_memory',
    '阶段 2 · 沉淀情景记忆',
    'Stage 2 · Save episodic memory',
    'clock',
    longArgument('episodic summary'),
    { zh: '情景记忆沉淀', en: 'Save episodic memory' },
  ],
  [
    'consolidate_semantic_memory',
    '阶段 3 · 沉淀语义记忆',
    'Stage 3 · Save semantic memory',
    'sparkles',
    longArgument('semantic summary'),
    { zh: '语义记忆沉淀', en: 'Save semantic memory' },
  ],
  [
    'consolidate_procedural_memory',
    '阶段 4 · 沉淀程序性记忆',
    'Stage 4 · Save procedural memory',
    'layers',
    longArgument('procedural summary'),
    { zh: '程序性记忆沉淀', en: 'Save procedural memory' },
  ],
];

/**
 * Stays a function declaration: the table above calls it while the module loads, and only a
 * hoisted declaration is ready by then.
 */
function composed(compose: (read: (names: string) => string) => string): ReadTarget {
  // The cut comes after composing, so the limit holds for the whole phrase and not for each
  // argument in it.
  return (call) => truncateValue(compose((names) => String(pickArgument(call, names) ?? '')));
}

export function describeLabelledTool(
  call: DescribedCall,
  failed: boolean,
): (CallSubject & { verb: string }) | undefined {
  const tool = labelledTools.find(([name]) => name === call.name);
  if (!tool) return undefined;
  // Rows without a work entry fall back to their verb. A failed create_task is still "Create
  // task", while a failed distill_session_messages becomes "Extract messages", without its stage
  // number.
  const [, zh, en, iconName, readTarget, work = { zh, en }] = tool;
  return { verb: inLocale(failed ? work : { zh, en }), iconName, target: readTarget(call) };
}
