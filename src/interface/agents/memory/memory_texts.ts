/*
 * Holds the words of the memory panel and its cards in Chinese and English, and makes the
 * `useMemoryTexts` hook from them. The Chinese object sets the type that the English one must
 * meet. Most entries are plain strings; those that need a number or a stored word are functions.
 */
import { counted } from '../../texts/counted';
import { createScreenTexts } from '../../texts/screen_texts';

/**
 * A key added here has to be added to `english` as well, or that object no longer fits its type.
 */
const chinese = {
  memory: '智能体独立记忆',
  tiers: '记忆层级',
  episodic: '情景',
  semantic: '语义',
  procedural: '程序性',
  refresh: '刷新记忆',
  organize: '开启记忆整理会话',
  failed: '记忆加载或保存失败：',
  retry: '重试读取',
  categories: '按任务分类筛选',
  category: '任务分类：',
  allCategories: '全部分类',
  search: '按任务或关键词模拟 recall 贡献度排序',
  loading: '正在读取智能体记忆与关键步骤轨迹…',
  none: '还没有记忆',
  noMatch: '暂无符合条件的记忆策略',
  edited: '编辑记忆内容',
  written: '写入新记忆策略',
  content: '记忆内容',
  contentHint: '输入按步骤总结的经验（支持「1. 步骤说明 [工具名]」自动提取关键步骤贡献度）…',
  saving: '正在保存…',
  save: '保存记忆',
  cancel: '取消编辑',
  edit: '编辑记忆',
  dropsEdit: '正在编写的记忆尚未保存，继续后将丢失。',
  // Expects whole percents, such as 92, not the share 0.92.
  score: (percent: number) => `贡献度 ${percent}%`,
  recalled: (count: number) => `累计召回 ${count} 次`,
  firstWritten: '首次写入：',
  unknown: '未知',
  lastRecalled: '最后召回：',
  never: '从未',
  /** The fixed words in which memories are classified; others are the agent's own. */
  nameOf: (word: string) => word,
};

/**
 * The keys are data, not mere labels: they have to match, character for character, the categories
 * and the rationale that `memory_entries` assigns. If one is changed there alone, English users
 * see the Chinese word.
 */
const englishNames = new Map([
  ['视频与分镜制作', 'Video and storyboards'],
  ['Zuli接口与通道治理', 'Zuli and its channels'],
  ['代码与门禁工程', 'Code and checks'],
  ['任务排期与协同', 'Planning and teamwork'],
  ['策略反思与经验沉淀', 'Reflection'],
  ['通用执行策略', 'General'],
  ['核心经验策略', 'The main point'],
]);

type MemoryTexts = Readonly<typeof chinese>;

const english: MemoryTexts = {
  memory: 'The agent’s own memory',
  tiers: 'Kinds of memory',
  episodic: 'Episodic',
  semantic: 'Semantic',
  procedural: 'Procedural',
  refresh: 'Refresh',
  organize: 'Let the agent tidy up',
  failed: 'Couldn’t load or save memories: ',
  retry: 'Retry',
  categories: 'Filter by kind of task',
  category: 'Task: ',
  allCategories: 'All',
  search: 'Find by task or words, the most useful first',
  loading: 'Loading the agent’s memories…',
  none: 'No memories yet',
  noMatch: 'No matching memories',
  edited: 'Edit memory',
  written: 'New memory',
  content: 'Memory',
  contentHint:
    'Write down what was learned, step by step. “1. What to do [tool]” is recognized as a key step…',
  saving: 'Saving…',
  save: 'Save memory',
  cancel: 'Cancel',
  edit: 'Edit memory',
  dropsEdit: 'The memory that you are writing isn’t saved. It will be lost.',
  score: (percent) => `Contribution ${percent}%`,
  recalled: (count) => `Recalled ${counted(count, 'time')}`,
  firstWritten: 'Written: ',
  unknown: 'unknown',
  lastRecalled: 'Last recalled: ',
  never: 'never',
  // A category that the agent named itself is not in the map and is shown as it stands.
  nameOf: (word) => englishNames.get(word) ?? word,
};

export const { useTexts: useMemoryTexts } = createScreenTexts<MemoryTexts>({
  'zh-CN': chinese,
  'en-US': english,
});
