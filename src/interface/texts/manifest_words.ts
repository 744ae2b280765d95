/*
 * Translates the texts of extension manifests between Chinese and English by looking up the whole
 * string. One table of pairs becomes two maps when the module loads, one for each direction, and
 * `sayManifestText` takes its map by the locale: `en-US` looks the text up as Chinese, another
 * locale looks it up as English. A text that its map lacks comes back unchanged, so one that is
 * already in the user's language passes through. English has one more step: a miss goes through
 * `KEY_HINT`, which covers a family of texts that differ only in the name within them.
 */
import type { AppLocale } from '../../shared/api/locale';

/**
 * Covers the hints that ask for a key, whatever name they carry, so that they need no pair each.
 * The group keeps the blank before `Key`: from `输入 DeepSeek API Key...` it takes `DeepSeek API `,
 * and the replacement `$1key` makes `DeepSeek API key` of it. Both anchors matter, since a longer
 * sentence with such words in it must stay whole. The hint about `auth.json` starts with another
 * word and so has a pair in the table. The pattern works towards English only: in Chinese,
 * `DeepSeek API key` stays as it is unless the table has it.
 */
const KEY_HINT = /^输入 (.*)Key\.\.\.$/;

/** The words of the shipped extensions for their parts; the manifests have them in one language, mostly in Chinese. */
const words: readonly (readonly [chinese: string, english: string])[] = [
  [
    '将 RunningHub ComfyUI 工作流 2086289926563385346 封装为标准视频生成模型，内置预设模型。',
    'The video workflow 2086289926563385346 of RunningHub’s ComfyUI as an ordinary video model, with a preset.',
  ],
  [
    'OpenAI 官方兼容驱动，支持文本、图像与视频生成。',
    'The official OpenAI interface, for text, images and video.',
  ],
  ['Anthropic Claude 官方消息接口。', 'The official Messages interface of Anthropic, for Claude.'],
  ['Google Gemini 官方生成接口。', 'The official interface of Google Gemini.'],
  ['DeepSeek 的 OpenAI 兼容接口。', 'DeepSeek’s OpenAI-compatible interface.'],
  [
    'SiliconFlow 的 OpenAI 兼容模型与余额查询。',
    'SiliconFlow’s OpenAI-compatible models, and the balance there.',
  ],
  ['OpenRouter 聚合模型目录与额度查询。', 'OpenRouter’s catalog of models, and the quota there.'],
  ['导入 ~/.codex/auth.json 或粘贴 Token/Key...', 'Import ~/.codex/auth.json, or paste a token or key'],
  ['无需 API Key', 'No API key needed'],
  ['Ollama 本地', 'Ollama (local)'],
  ['本机 Ollama 的 OpenAI 兼容驱动。', 'Ollama on this computer, through its OpenAI-compatible interface.'],
  ['CLIProxyAPI (反向代理)', 'CLIProxyAPI (reverse proxy)'],
  [
    '本机 CLIProxyAPI 多协议反向代理。',
    'CLIProxyAPI on this computer, a reverse proxy for several protocols.',
  ],
  [
    'Yir 统一多媒体任务网关，动态提供官方模型契约与生成任务。',
    'Yir’s gateway for media: official models and their tasks.',
  ],
  [
    'Kie 统一多模态生成网关，动态提供 Kling、Hailuo、Veo、Wan、Sora、Flux、Suno 等模型。',
    'Kie’s gateway for media: Kling, Hailuo, Veo, Wan, Sora, Flux, Suno and others.',
  ],
  ['RunningHub ComfyUI 工作流视频驱动。', 'RunningHub’s ComfyUI workflows for video.'],
  ['ElevenLabs 语音、音效与音乐生成。', 'ElevenLabs, for speech, sound effects and music.'],
  ['自定义 OpenAI 兼容', 'Custom, OpenAI-compatible'],
  ['用户自定义的 OpenAI 兼容供应商。', 'A provider of your own with an OpenAI-compatible interface.'],
  ['通过各厂商官方接口发现其模型目录。', 'Finds the models of each vendor through its official interface.'],
  [
    '提交 Dravo RunningHub、RunningHub、Kie、Yir 与 ElevenLabs 驱动的媒体任务。',
    'Hands media tasks to Dravo RunningHub, RunningHub, Kie, Yir and ElevenLabs.',
  ],
  [
    '轮询 Dravo RunningHub、RunningHub、Kie 与 Yir 驱动的媒体任务。',
    'Follows media tasks at Dravo RunningHub, RunningHub, Kie and Yir.',
  ],
  [
    '读取 Kie、RunningHub、Yir、DeepSeek、SiliconFlow、OpenRouter 与 ElevenLabs 的真实剩余额度。',
    'Reads what is left of the quota at Kie, RunningHub, Yir, DeepSeek, SiliconFlow, OpenRouter and ElevenLabs.',
  ],
  [
    '将标准视频参数与 RunningHub 映射转换为 nodeInfoList。',
    'Turns ordinary video parameters and their RunningHub mapping into a nodeInfoList.',
  ],
  [
    '按 wireProtocol 编解码上游流式响应，逐帧发出模型事件（invoke-stream）。',
    'Encodes and decodes a provider’s stream by its wire protocol, and passes on each event of the model.',
  ],
  [
    '按 wireProtocol 执行 Responses、Tavily 或 Exa 检索并汇集引用来源。',
    'Searches with Responses, Tavily or Exa, depending on the wire protocol, and gathers the sources.',
  ],
  [
    '执行 Pellmora 结构化决策；端点返回 404 时回退到 Responses 或 Chat Completions 接口。',
    'Lets Pellmora decide in a structured way; falls back to Responses or Chat Completions where the endpoint answers 404.',
  ],
  [
    '面板动作：给出内置 MiniMax H3 工作流的节点映射模板，或校验并规范化面板提交的参数映射。',
    'For the panel: gives the node mapping of the built-in MiniMax H3 workflow, or checks the mapping that the panel sends.',
  ],
  ['飞书机器人', 'Feishu bots'],
  [
    '多机器人 WebSocket 长连接、全部核心消息类型解析、实时流式交互卡片，以及会话与消息工具。',
    'Several bots with live connections, all main kinds of messages, cards that stream, and tools for chats and messages.',
  ],
  ['飞书', 'Feishu'],
  ['机器人消息收发', 'Messages to and from bots'],
  ['Zuli 连接器', 'Zuli connector'],
  [
    '长连接接收事件、实时流式气泡回复，以及群聊与单聊查询。',
    'Receives events over a live connection, streams replies, and lists groups and private chats.',
  ],
  ['官方 Codex 编程订阅或令牌的内置驱动。', 'The built-in driver for a Codex subscription or token.'],
  [
    'Pellmora 结构化决策与快速推理协议驱动。',
    'The driver for Pellmora’s structured decisions and fast answers.',
  ],
  [
    '从本插件的配置目录 extension_configs/@tessarin/core 读取供应商条目并返回给运行时。',
    'Reads the providers from this extension’s folder extension_configs/@tessarin/core.',
  ],
  ['将供应商条目写入本插件的配置目录。', 'Writes a provider to this extension’s configuration folder.'],
  ['删除供应商条目。', 'Deletes a provider.'],
  ['切换供应商的启用状态。', 'Enables or disables a provider.'],
  ['更新供应商的代理。', 'Changes a provider’s proxy.'],
  [
    '替换整个供应商表；脱敏的密钥表示沿用该账号已保存的密钥。',
    'Replaces the whole list of providers; a masked key keeps the stored one.',
  ],
  [
    '读取挂载到组件内的 Codex 命令行登录文件 /codex/auth.json 或参数 authJson，并取出令牌。',
    'Reads the token from the Codex sign-in file /codex/auth.json, or from the argument authJson.',
  ],
  [
    '检查 Codex 端点，或返回内置的 openai-responses 模型目录。',
    'Checks the Codex endpoint, or gives the built-in list of openai-responses models.',
  ],
  [
    '从 Codex 用量接口 /backend-api/wham/usage 读取订阅窗口；响应没有 rate_limit 时返回 unsupported。',
    'Reads the subscription’s limits from Codex’ usage interface; answers “unsupported” where there are none.',
  ],
  [
    '在作用域内创建目标，并保存到本插件的存储中。',
    'Creates a goal and keeps it in this extension’s storage.',
  ],
  ['列出作用域内的目标，可按状态筛选。', 'Lists the goals, all or those with a certain status.'],
  [
    '读取完整的目标记录，包含方案、任务、评论与验收项。',
    'Reads a whole goal: plan, tasks, comments and acceptance criteria.',
  ],
  [
    '更新目标的标题、摘要、验收标准或状态。',
    'Changes a goal’s title, summary, acceptance criteria or status.',
  ],
  ['删除目标，并将其从作用域的索引中移除。', 'Deletes a goal.'],
  [
    '提交方案及其步骤，使任务列表与之一致，并提升方案版本号。',
    'Submits a plan with its steps, brings the tasks in line with it, and raises its revision.',
  ],
  ['批准方案、要求修订或取消方案。', 'Approves a plan, asks for changes, or cancels it.'],
  [
    '开始、完成、阻塞或重新打开任务，或更新任务字段。',
    'Starts, completes, blocks or reopens a task, or changes its fields.',
  ],
  ['为目标、方案步骤或任务添加评论。', 'Adds a comment to a goal, a step of its plan or a task.'],
  [
    '添加或更新带有状态与证据的交付验收项。',
    'Adds or changes an acceptance criterion with its status and evidence.',
  ],
  [
    '可跨作品复用的演员素体卡：内嵌展示锁定的中性正面母版图、四视图、可播放的中性语音样本与身份锚点，不含剧中造型与文字化的声音描述。',
    'An actor as in every role: the master portrait, four views all round, a voice sample and what identifies them. Leaves out costumes and descriptions of the voice.',
  ],
  [
    '挂载在演员卡上的单部作品角色表演卡：展示可切换的造型、特写图与语音样本配对的多模态情绪盘，以及角色的核心动机。',
    'A character in one work, played by an actor: its looks, its emotions, each with a close-up and a voice sample, and its motives.',
  ],
  ['演员素体卡', 'Actor card'],
  ['角色表演卡', 'Character card'],
  [
    '读取项目组共享目录中的 cutloom.project.json。',
    'Read cutloom.project.json inside the project-group asset folder.',
  ],
  ['读取渲染时写下的 cutloom.status.json。', 'Read cutloom.status.json written by render.'],
  ['读取共享目录中的素材或字幕文件。', 'Read a media or subtitle file inside the asset folder.'],
  ['一并读取剪辑工程与状态。', 'Read project and status together.'],
];
/**
 * Named for the language it gives: the keys are the Chinese texts, exactly as a manifest writes
 * them. A changed full stop, blank or quotation mark in a manifest is enough to miss, and the user
 * then reads the Chinese text, so a pair must change together with its manifest. If the same
 * Chinese text stood in two pairs, the later one would win without an error. Being built once, the
 * map answers each lookup without a walk through the table.
 */
const english = new Map(words);
/**
 * The same pairs turned round, for manifests written in English: `Feishu` gives `飞书`. This makes
 * the English side a key as well, so its wording is more than display text. Two Chinese texts with
 * the same English one would leave only the later of them here, and the earlier could no longer be
 * reached from English. The apostrophes count too: the table writes `DeepSeek’s` with a curly one,
 * and a text with a straight one is not found. To reword an English text that a manifest uses
 * literally would break its way back into Chinese.
 */
const chinese = new Map(words.map(([inChinese, inEnglish]) => [inEnglish, inChinese]));

/** A text of a manifest in the user's language, where it is known in it. */
export const sayManifestText = (text: string, locale: AppLocale): string =>
  locale === 'en-US' ? (english.get(text) ?? text.replace(KEY_HINT, '$1key')) : (chinese.get(text) ?? text);
