import type { AgentVoice } from '../chat/agent_voice';
import type { Language } from '../common/language';
import { scripts } from './script_table';

const texts = {
  zh: {
    who: '你好！我是**替身守护进程**里的脚本智能体。没有选择模型时，我按写好的脚本作答，让应用的每个界面从第一天起就能使用。',
    files: (count: number) => `你发来的 ${count} 个附件已经收到并保存在会话里，不过我读不懂它们的内容。`,
    real: '要与真正的模型对话：在“能力 › 供应商”里添加供应商（本机的 Ollama，或任何带地址和密钥的服务）。找到的第一个模型会成为助理和所有智能体的默认模型；想换一个，可以在输入框下方或“能力 › 模型”里选择。',
    words: '在消息里写下这些词，可以看到界面的其他样子（输入 # 可查看每个词的作用）：',
  },
  en: {
    who: 'Hello! I am the scripted agent of the **stand-in daemon**. As long as no model is chosen I answer from scripts, so that every screen of the application works from the first day.',
    files: (count: number) =>
      `Your ${count === 1 ? 'attachment has' : `${count} attachments have`} arrived and been kept with the conversation, though I cannot make sense of the content.`,
    real: 'To talk to a real model, add a provider under Capabilities › Providers (Ollama on this computer, or any service with an address and a key). The first model that is found becomes the default of the assistant and all agents; choose another below the text field or under Capabilities › Models.',
    words:
      'Write one of these words in a message to see what else the interface can show (type # for what each of them does):',
  },
};

/** What the agent says to a message that asks for no script. */
export async function introduce(
  agent: AgentVoice,
  language: Language,
  attachmentCount: number,
): Promise<void> {
  const text = texts[language];
  // Short, so that a small window has room for all of it: the conversation shows the end of an answer.
  const words = scripts.map((script) => `\`${script.word[language]}\``);
  const paragraphs = [
    text.who,
    ...(attachmentCount > 0 ? [text.files(attachmentCount)] : []),
    text.real,
    `${text.words} ${words.join(' ')}`,
  ];
  await agent.say(paragraphs.join('\n\n'));
}
