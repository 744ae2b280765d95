/*
 * Shows the chat composer in many states, followed by two model pickers. Loading the module
 * scripts the bridge and stores two pending steers, before a demo can render. Each demo uses its
 * name as session id, and that is the link to its data: the queue reader answers to "queue" and
 * "frozen", and the steers belong to "steer". Renaming one of these demos therefore empties it
 * without an error. Everything else that differs between demos arrives as props.
 */
import { useStore } from '@nanostores/react';
import { type ReactNode, useState } from 'react';
import type { ModelGroup } from '../../shared/api/category_settings';
import type { ContextStats } from '../../shared/api/model_records';
import type { QueueState } from '../../shared/api/sessions/types';
import { ChatComposer } from '../composer/chat_composer';
import type { ChatComposerProps } from '../composer/chat_composer_props';
import { createDraftEditor } from '../composer/draft/draft_editor';
import { type Draft, textParts } from '../composer/draft/draft_parts';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { ModelPicker } from '../model_choice/model_picker';
import type { ModelPickerOption } from '../model_choice/picker_options';
import { upsertPendingSteer } from '../stores/pending_steer_store';

/**
 * The SVG has to be percent-encoded because its colours contain "#", which would otherwise start a
 * URL fragment and cut the image short.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><path fill="#f6c667" d="M0 0h40v40H0z"/><path fill="#2a7f86" d="M0 40 14 18l9 12 6-7 11 17z"/><circle cx="29" cy="11" r="5" fill="#fff"/></svg>',
)}`;

/**
 * Text and attachments alternate, so the demos show attachments inside a sentence. The order
 * counts: the fourth part, the Markdown file, is also picked out by index in Demo.
 */
const attachments: Draft = [
  { type: 'text', text: '对比这张截图 ' },
  { type: 'image', attachmentId: 'shot', name: '登录页.png', mimeType: 'image/png', previewUrl: picture },
  { type: 'text', text: ' 和需求文档 ' },
  { type: 'file', attachmentId: 'doc', name: '需求.md', mimeType: 'text/markdown', sizeBytes: 18_400 },
  { type: 'text', text: '，列出界面上缺少的内容，并按优先级排序。' },
];

/**
 * The shares add up to 1, so the breakdown matches the used tokens: 64,000 gives 7,680 for system
 * and 28,800 for history. The reserved output comes on top; 196,000 used plus 16,000 reserved
 * exceeds the capacity of 200,000.
 */
const stats = (usedTokens: number): ContextStats => ({
  capacityTokens: 200_000,
  usedTokens,
  reservedOutputTokens: 16_000,
  provenance: 'measured',
  calculationMethod: 'o200k_base',
  owner: { providerName: 'openai', modelId: 'gpt-5' },
  breakdown: {
    system: { count: usedTokens * 0.12 },
    currentUser: { count: usedTokens * 0.03 },
    tools: { count: usedTokens * 0.3 },
    history: { count: usedTokens * 0.45 },
    reference: { count: usedTokens * 0.08 },
    other: { count: usedTokens * 0.02 },
  },
});

/**
 * One item for each look: one being delivered, one waiting with two attachments, and one that was
 * degraded from a steer. The frozen demo takes the second by index, so keep the order.
 */
const queue: QueueState = {
  consumptionMode: 'one_by_one',
  items: [
    { queueItemId: 'q1', status: 'delivering', position: 1, content: '先跑一遍测试' },
    {
      queueItemId: 'q2',
      status: 'pending',
      position: 2,
      content: '把失败的用例整理成表格',
      attachmentIds: ['a', 'b'],
    },
    {
      queueItemId: 'q3',
      status: 'pending',
      position: 3,
      content: '最后写一段发布说明',
      degradedFromSteer: true,
    },
  ],
};

/**
 * Covers a group with two fallbacks, a group with none, and a group that has no provider or model
 * at all.
 */
const primaries: ModelGroup[] = [
  {
    id: 'fast',
    name: '快速',
    providerInstanceId: 'openai',
    modelId: 'gpt-5',
    wireProtocol: 'openai',
    fallbacks: [
      { providerInstanceId: 'deepseek', modelId: 'deepseek-chat', wireProtocol: 'openai' },
      { providerInstanceId: 'anthropic', modelId: 'claude-sonnet-4', wireProtocol: 'anthropic' },
    ],
  },
  { id: 'writer', name: '写作', providerInstanceId: 'anthropic', modelId: 'claude-opus-4' },
  { id: 'draft', name: '未配置' },
];

/**
 * The optional fields vary on purpose: only the first option has reasoning efforts and service
 * tiers, and the last one is disabled.
 */
const models: ModelPickerOption[] = [
  {
    id: 'gpt-5',
    provider: 'OpenAI',
    protocol: 'openai',
    contextWindow: 400_000,
    capabilities: ['vision', 'tools'],
    supportedReasoningEfforts: ['low', 'medium', 'high'],
    serviceTiers: [{ id: 'priority', name: 'Priority' }],
  },
  { id: 'gpt-5-mini', provider: 'OpenAI', contextWindow: 400_000, capabilities: ['tools'] },
  {
    id: 'claude-sonnet-4',
    provider: 'Anthropic',
    contextWindow: 200_000,
    capabilities: ['vision', 'thinking'],
  },
  { id: 'deepseek-reasoner', provider: 'DeepSeek', contextWindow: 128_000, disabled: true },
];

/**
 * Chooses the queue by session id. "queue" gets all three items; "frozen" gets only q2, since
 * slice(1, 2) keeps index 1, and q2 keeps its position of 2. Other sessions get an empty state, so
 * their composers have no queued items.
 */
function readQueue({ sessionId }: { sessionId: string }): QueueState {
  if (sessionId === 'queue') return { ...queue, sessionId };
  if (sessionId !== 'frozen') return {};
  return { ...queue, sessionId, frozen: true, frozenReason: 'turn_failed', items: queue.items?.slice(1, 2) };
}

// Runs on import, so the answers are in place before the first composer renders. Apart from the
// queue, the answers ignore their input: context stats are 64,000 tokens for whoever asks, which
// is why the "full" demo brings its own contextStats.
scriptBridge({
  queueState: async (input) => readQueue(input),
  previewContextStats: async () => stats(64_000),
  listProjectFiles: async () => ['src/app/main.ts', 'src/app/notes.md', 'docs/发布计划.md', 'README.md'],
  getSpaceCapabilities: async () => ({
    snapshot: {
      skills: [
        { id: '@tessarin.core:review', name: 'Code review', description: '检查改动并给出意见' },
        { id: 'translate', name: '翻译', description: '在中英文之间翻译，保留格式' },
      ],
    },
  }),
});
// The session id must equal the name of the "steer" demo, and the two steer ids must differ to
// stand for separate entries.
upsertPendingSteer({ sessionId: 'steer', steerId: 's1', content: '顺便看看移动端的布局' });
upsertPendingSteer({ sessionId: 'steer', steerId: 's2', content: '表格用中文标题' });

/**
 * The name is required because it serves as test id, session id and part of the placeholder. When
 * parts is given, text is not used. In the destructuring below, text has to come before parts,
 * whose default reads it.
 */
type DemoProps = Partial<ChatComposerProps> & { name: string; width?: number; parts?: Draft; text?: string };

/** Has a draft as a screen would. */
function Demo({ name, width, text = '', parts = textParts(text), ...rest }: DemoProps) {
  // The initializer runs once per mounted demo, so typing survives re-renders and no two demos
  // share an editor. Later changes to parts or name would not reach the draft.
  const [draft] = useState(() => {
    const editor = createDraftEditor();
    editor.adopt(parts, name);
    return editor;
  });
  // Subscribes to the draft, so sending and queueing switch on and off as the content changes. The
  // spread at the end of the composer's props lets a demo override these and the other defaults,
  // as "no-model" does with its empty primaries.
  const hasContent = useStore(draft.draft).length > 0;
  return (
    <div data-testid={`demo-${name}`} style={{ width, maxWidth: 760 }}>
      <ChatComposer
        draft={draft}
        placeholder={`给助理发消息（${name}）`}
        projectId="gallery"
        sessionId={name}
        canSend={hasContent}
        canQueue={hasContent}
        effectiveProvider="openai"
        effectiveModelId="gpt-5"
        providerDisplayNames={names}
        primaries={primaries}
        onSelectModel={doNothing}
        onSubmit={doNothing}
        onStop={doNothing}
        onYoloChange={doNothing}
        onAttachFiles={() => attachments.slice(3, 4)}
        {...rest}
      />
    </div>
  );
}

/**
 * This and the constants below are declared after Demo uses them; that works because Demo reads
 * them only when it renders, once the module has finished loading.
 */
const names = { openai: 'OpenAI', anthropic: 'Anthropic', deepseek: 'DeepSeek' };
const doNothing = () => {};
/**
 * The map gives both members the same running status, leaving the leader flag and the number of
 * instances as the differences.
 */
const members = [
  { memberId: 'm1', memberName: '林一', isLeader: true, instances: [{ instanceId: 'i1', ordinal: 1 }] },
  { memberId: 'm2', memberName: '设计', isLeader: false, instances: [] },
].map((member) => ({ ...member, status: 'running', statusLabel: '执行中' }));

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="gallery-section">
      <h2>{title}</h2>
      <div className="gallery-rows">{children}</div>
    </section>
  );
}

export function ComposerSection() {
  // Both pickers share this selection, so a choice in one shows in the other. The single-choice
  // picker can thus be handed several values after a choice in the second one.
  const [selected, setSelected] = useState(['gpt-5']);
  return (
    <>
      <Section title="Composer">
        <Demo name="empty" />
        <Demo name="attachments" parts={attachments} yoloModeEnabled />
        <Demo
          name="running"
          isStreaming
          onSteer={doNothing}
          statusText="正在执行第 3 步"
          onToggleTodo={doNothing}
        />
        <Demo name="steer" isStreaming onSteer={doNothing} text="先只改首页" />
        <Demo name="queue" isStreaming onSteer={doNothing} onQueue={doNothing} />
        <Demo name="frozen" onQueue={doNothing} text="继续" />
        <Demo name="full" contextStats={() => stats(196_000)} text="再总结一遍" />
        <Demo name="no-model" primaries={[]} effectiveModelId={null} />
        <Demo name="model-gone" modelChoice={{ kind: 'pair', providerName: 'old', modelId: 'gone-1' }} />
        <Demo name="team" mode="team" showModeToggle members={members} />
        <Demo name="narrow" width={320} parts={attachments} />
        <Demo name="offline" isConnected={false} canType={false} />
      </Section>
      <Section title="Model picker">
        <div className="gallery-row">
          <div style={{ width: 460, border: '1px solid var(--border-subtle)', borderRadius: 11 }}>
            <ModelPicker options={models} value={selected} onChange={setSelected} multiple={false} />
          </div>
          <div style={{ width: 520, border: '1px solid var(--border-subtle)', borderRadius: 11 }}>
            <ModelPicker options={models} value={selected} onChange={setSelected} compactHeight />
          </div>
        </div>
      </Section>
    </>
  );
}
