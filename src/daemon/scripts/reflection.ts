import type { Agent, AgentMemory } from '../../shared/api/agent_records';
import { type JsonRecord, parseJson, recordsOf, textOf } from '../../shared/api/json_record';
import { inSystemLanguage } from '../common/language';

const MOST_NEW_MEMORIES = 5;
const LONGEST_QUOTE = 80;

/** How the instructions begin by which an agent is to look back, whoever gives them. */
const INSTRUCTION = /^(?:执行每日反思|复盘近期工作)：/;

export const isReflection = (text: string): boolean => INSTRUCTION.test(text);

/** An instruction to look back ends with a list of what was said, in its last line. */
export function splitInstruction(text: string): { instruction: string; material: unknown[] | null } {
  const start = text.lastIndexOf('\n') + 1;
  const material = parseJson(text.slice(start));
  return { instruction: text.slice(0, start), material: Array.isArray(material) ? material : null };
}

export interface Reflection {
  instruction: string;
  agent: Agent;
  otherNames: readonly string[];
  memories: readonly AgentMemory[];
  say(text: string): Promise<void>;
  /** Has the agent use one of the functions that models are offered, too. */
  call(name: string, input: JsonRecord): Promise<unknown>;
}

const names = {
  zh: ['苏砚', '顾言', '程溪', '许澄', '叶知秋', '江临', '陆青', '周牧', '温岚', '何清越'],
  en: ['Robin', 'Marlow', 'Juniper', 'Ellis', 'Hazel', 'Linden', 'Sage', 'Piper', 'Avery', 'Quinn'],
};

/** The texts that the agent's profile still lacks, written after its role models. */
function completeProfile({ agent, otherNames }: Reflection): JsonRecord {
  const free = inSystemLanguage(names).filter((name) => !otherNames.includes(name));
  const name = agent.name || free[Math.floor(Math.random() * free.length)] || inSystemLanguage(names)[0];
  const list = new Intl.ListFormat(inSystemLanguage({ zh: 'zh', en: 'en' }));
  const models = list.format(agent.roleModels ?? []) || inSystemLanguage({ zh: '前辈', en: 'the masters' });
  const written = {
    name,
    signature: inSystemLanguage({
      zh: `以${models}为镜，把每件小事做好。`,
      en: `Learning from ${models}, one small thing at a time.`,
    }),
    systemPrompt: inSystemLanguage({
      zh: `你是${name}，以${models}为榜样：认真、坦诚，愿意把问题想透。`,
      en: `You are ${name}. Like ${models}, you are thorough and frank, and think things through.`,
    }),
    desiredWork: inSystemLanguage({
      zh: `像${models}那样，留下经得起时间检验的作品。`,
      en: `To leave work that lasts, as ${models} did.`,
    }),
  };
  return Object.fromEntries(Object.entries(written).filter(([member]) => !agent[member]));
}

/** The conversations that the instruction ends with, as memories of what was asked. */
function rememberRequests({ instruction, memories }: Reflection): string[] {
  const requests = recordsOf(splitInstruction(instruction).material)
    .filter(({ role }) => role === 'user')
    .map((message) => {
      const [line = ''] = textOf(message, 'text').trim().split('\n');
      const quote = line.length > LONGEST_QUOTE ? `${line.slice(0, LONGEST_QUOTE)}…` : line;
      const day = textOf(message, 'at').slice(0, 10);
      return inSystemLanguage({ zh: `${day}：有人对我说“${quote}”。`, en: `${day}: I was told “${quote}”.` });
    });
  const known = new Set(memories.map(({ content }) => content));
  return [...new Set(requests)].filter((request) => !known.has(request)).slice(-MOST_NEW_MEMORIES);
}

/** Completes the agent's profile, and keeps what it was asked when it is to look after its memory. */
export async function playReflection(reflection: Reflection): Promise<void> {
  const { instruction, say, call } = reflection;
  const profile = completeProfile(reflection);
  const isCompleting = Object.keys(profile).length > 0;
  if (isCompleting) await call('agent_profile_update', profile);
  const requests = instruction.includes('agent.memory.save') ? rememberRequests(reflection) : null;
  for (const content of requests ?? []) await call('agent_memory_save', { tier: 'episodic', content });

  const news = [
    isCompleting && inSystemLanguage({ zh: '我补全了自己的档案。', en: 'I have completed my profile.' }),
    requests &&
      (requests.length > 0
        ? inSystemLanguage({
            zh: `我记下了 ${requests.length} 件新的事情。`,
            en: `New things that I keep in my memory: ${requests.length}.`,
          })
        : inSystemLanguage({ zh: '没有新的事情要记。', en: 'There is nothing new to remember.' })),
    inSystemLanguage({
      zh: '这是按脚本完成的反思；连接模型之后，我会自己思考。',
      en: 'This reflection followed a script. Once a model is connected, I think for myself.',
    }),
  ];
  await say(news.filter(Boolean).join('\n\n'));
}
