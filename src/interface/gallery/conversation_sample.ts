/*
 * Builds the chat messages that the gallery shows, through small helpers that fill in whatever a
 * sample doesn't care about. Part helpers return parts without an id; makeMessage adds the ids and
 * wraps the parts in a finished message. Extra fields are spread last, so a sample states only
 * what differs, such as a failure or a streaming status. Ids come from one counter shared by
 * messages, parts and tool calls, so they follow the order of evaluation.
 */
import type { ChatMessage, MessagePart, ToolCallPart } from '../messages/records/chat_message';

/**
 * Shared by the whole module and never reset. The ids are the same on each load as long as the
 * samples are built in the same order; adding a message shifts the ids after it.
 */
let count = 0;
/**
 * Counts up before use, so the first id is sample_1: the opening user message takes it, and its
 * text part gets sample_2.
 */
const nextId = () => {
  count += 1;
  return `sample_${count}`;
};

/**
 * The condition is true for each type; it is there to make Omit apply to each member of the union
 * separately. Omit on the union itself would keep only the keys that all kinds of part share,
 * losing fields such as callId.
 */
type WithoutId<Part> = Part extends unknown ? Omit<Part, 'id'> : never;
type PartFields = WithoutId<MessagePart>;

/**
 * Parts may be an empty list, which gives a message without content, as needed for an answer that
 * is yet to start.
 */
export function makeMessage(
  role: ChatMessage['role'],
  parts: readonly PartFields[],
  fields: Partial<ChatMessage> = {},
): ChatMessage {
  // The message takes its id before its parts do, but ids for tool calls were drawn earlier, while
  // the arguments were evaluated. All samples share one creation time unless fields replaces it.
  return {
    id: nextId(),
    role,
    parts: parts.map((part) => ({ id: nextId(), ...part })),
    createdAt: '2026-05-14T09:30:00.000Z',
    status: 'complete',
    ...fields,
  };
}

export const text = (content: string): PartFields => ({ type: 'text', text: content, state: 'done' });
const user = (content: string, fields?: Partial<ChatMessage>) => makeMessage('user', [text(content)], fields);
/**
 * The duration is in milliseconds, so 4200 stands for 4.2 seconds.
 */
const thought = (content: string, durationMs: number): PartFields => ({
  type: 'reasoning',
  text: content,
  state: 'done',
  durationMs,
});
/**
 * A successful call by default. The spread comes last, so an explicit undefined for resultText
 * removes the "ok", which calls that are running, denied or awaiting approval rely on. Passing a
 * callId lets a separate approval part refer to the same call, as "deploy" does; the generated id
 * is then dropped, though the counter has still moved.
 */
const call = (name: string, input: object, fields: Partial<ToolCallPart> = {}): PartFields => ({
  type: 'tool-call',
  name,
  callId: nextId(),
  argumentsJson: JSON.stringify(input),
  resultText: 'ok',
  state: 'success',
  durationMs: 140,
  ...fields,
});
/**
 * The kind goes into the message fields rather than the part; without a tooltip the field is
 * present but undefined.
 */
const notice = (systemKind: string, content: string, systemTooltip?: string) =>
  makeMessage('system', [text(content)], { systemKind, systemTooltip });

/**
 * Encoding is needed for the "#" in the fill colours and for the line breaks inside the template,
 * neither of which may stand raw in a data URL.
 */
const chart = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360"><rect width="640" height="360" fill="#eef4f4"/>
<g fill="#0b7f85"><rect x="70" y="210" width="70" height="100"/><rect x="190" y="160" width="70" height="150"/><rect x="310" y="180" width="70" height="130"/><rect x="430" y="90" width="70" height="220"/></g>
<path d="M50 310h540" stroke="#59616d" stroke-width="2"/></svg>`,
)}`;

/**
 * Mixes options that have a description with one plain string, so both forms get rendered. It is
 * used in a call that is still running and has no result.
 */
const askInput = {
  question: '新的价格表按哪种货币显示？',
  options: [
    { label: '人民币', description: '与现有发票一致' },
    { label: '美元', description: '便于和海外竞品比较' },
    '两种都显示',
  ],
};

/**
 * Covers several Markdown forms in one answer: a numbered list, bold and inline code, a fenced
 * block, a table with right-aligned columns and a relative link. Backticks are escaped because the
 * text is itself a template literal.
 */
const answer = `登录页的加载时间主要花在两处：

1. \`session.restore()\` 在首屏之前**同步**读取 2.4 MB 的缓存；
2. 字体文件没有预加载，文字要等 600 ms 才出现。

我把读取移到了首屏之后，并给字体加了预加载。改动如下：

\`\`\`ts
async function restoreSession(): Promise<Session | null> {
  await firstPaint();
  return readCache('session');
}
\`\`\`

| 阶段 | 之前 | 之后 |
| --- | --: | --: |
| 首屏 | 1.9 s | 0.7 s |
| 可交互 | 2.6 s | 1.3 s |

还有一处可以继续改进，见 [性能笔记](docs/performance.md)。`;

/** One conversation with everything that a conversation can hold. */
export const conversation: readonly ChatMessage[] = [
  user('登录页打开很慢，帮我查一下原因，能修就直接修。'),
  makeMessage('assistant', [
    thought(
      '先看登录页的入口，再看首屏之前做了什么。\n\n缓存读取很可能在主线程上，需要测一下。\n字体也值得检查。',
      4200,
    ),
    text('我先看看登录页加载时做了什么。'),
    call('file.read', { path: 'src/login/page.tsx' }),
    call('file.read', { path: 'src/login/session.ts' }),
    call('file.read', { path: 'src/fonts/index.css' }),
    call('grep', { pattern: 'restoreSession' }, { resultText: '4 matches' }),
    text('缓存是在首屏之前读取的。我改成首屏之后再读，然后跑一遍测试。'),
    call('file.patch', {
      path: 'src/login/session.ts',
      old_text: 'return readCache()',
      new_text: 'await firstPaint();\nreturn readCache()',
    }),
    call('shell.run', { command: 'npm test -- login' }, { durationMs: 5300 }),
    text(answer),
  ]),
  user('很好。顺便把字体也换成可变字体', { inputMode: 'steer' }),
  makeMessage('assistant', [
    call('http.search', { query: 'variable font subset CJK' }),
    call('http.search', { query: 'Noto Sans SC variable woff2 size' }),
  ]),
  makeMessage('assistant', [call('file.write', { path: 'src/fonts/variable.css' })]),
  makeMessage('assistant', [text('可变字体已经换好，文件从 4 个减少到 1 个。')]),
  notice('context_compact', '上下文已压缩：128k → 31k tokens', '较早的消息已合并为摘要'),
  makeMessage('user', [
    text('这是上周的数据，和需求文档放在一起看：'),
    { type: 'image', name: '上周访问量.svg', imageData: chart, size: 1536 },
    {
      type: 'attachment',
      name: '需求说明 2026-05.pdf',
      mimeType: 'application/pdf',
      size: 482_133,
      attachmentId: 'doc',
    },
  ]),
  makeMessage(
    'assistant',
    [
      thought('比较访问量。', 1200),
      thought('周四明显更高，可能与发布有关。', 2400),
      call('browser.navigate', { url: 'https://stats.example.com/week' }),
      text('周四的访问量是平均值的 1.8 倍，与发布公告的时间一致。'),
    ],
    { turnId: 't3' },
  ),
  user('给价格页也做一张对比表'),
  makeMessage('assistant', [
    text('开始之前有一个问题：'),
    call('@tessarin.core:ask', askInput, { state: 'running', resultText: undefined }),
  ]),
  user('两种都显示'),
  makeMessage('assistant', [
    text('需要先清理旧的构建缓存。'),
    call('shell.run', { command: 'rm -rf build/cache' }, { state: 'denied', resultText: undefined }),
    {
      type: 'tool-approval',
      callId: 'call_denied',
      name: 'shell.run',
      argumentsJson: '{"command":"rm -rf build/cache"}',
      state: 'denied',
      approvalDecision: 'denied',
    },
    text('明白，我保留缓存，改为增量构建。'),
  ]),
  notice('model_fallback', '已切换模型 gpt-5 → claude-sonnet-4', '原模型调用失败，已自动切换'),
  makeMessage(
    'user',
    [
      text(
        '[来自智能体 agt_lin 的请求邮件 #mail_81] 请核对价格表里的三项数据，周五前回复。\n\n- 基础版月付\n- 团队版年付\n- 教育折扣',
      ),
    ],
    {},
  ),
  user('每日 9:00 汇总昨天的反馈', { senderKind: 'event', senderLabel: '定时任务 · 每日汇总' }),
  makeMessage('assistant', [text('昨天共收到 14 条反馈，其中 9 条关于登录速度。')], {
    error: 'upstream stream closed: 502 Bad Gateway',
  }),
  makeMessage(
    'system',
    [
      { type: 'status', state: 'done', text: 'video.generate task-42 completed' },
      { type: 'attachment', text: 'https://example.com/demo', name: 'demo', state: 'done' },
    ],
    { systemKind: 'task', systemTooltip: 'task-42' },
  ),
  user('排队：最后写一段发布说明', { inputMode: 'queue' }),
  user('把它发给大家', {
    failedReason: '模型不可用',
    failedErrorCode: 'MODEL_NOT_AVAILABLE',
    rawError: '[MODEL_NOT_AVAILABLE] gpt-5',
  }),
  user('把新页面发布到预览环境'),
  makeMessage(
    'assistant',
    [
      text('构建已经通过，发布需要你的同意。'),
      call(
        'browser.click',
        { selector: '#deploy' },
        { state: 'pending_approval', resultText: undefined, callId: 'deploy' },
      ),
      {
        type: 'tool-approval',
        callId: 'deploy',
        approvalId: 'approval_7',
        name: 'browser.click',
        argumentsJson: '{"selector":"#deploy","waitFor":"#status.done"}',
        reason: '点击“发布到预览环境”，预览地址会对团队可见。',
        target: {
          driver: 'relay',
          browserName: 'Chrome',
          tabTitle: '控制台 · 部署',
          tabUrl: 'https://console.example.com/deploy',
        },
        state: 'pending_approval',
        approvalDecision: null,
      },
    ],
    { status: 'streaming' },
  ),
];
