/*
 * Composes what the scripted agent says to a message that asks for no script, in the language
 * passed in. The answer is built from fixed texts: who is speaking, what became of attachments,
 * how to get a real model, and which words can be tried. If providers were added but can't answer,
 * a line on each of them takes the place of the general advice.
 */
import type { AgentActions } from '../chat/agent_actions';
import type { Language, Wording } from '../common/language';
import type { LackingProvider } from '../models/first_model';
import type { Lack } from '../providers/awaited_models';
import { scripts } from './script_table';

/**
 * Both languages need the same keys, because introduce picks one of them and then reads its parts
 * by name.
 */
const texts = {
  zh: {
    who: '你好！我是**替身守护进程**里的脚本智能体。没有选择模型时，我按写好的脚本作答，让应用的每个界面从第一天起就能使用。',
    files: (count: number) => `你发来的 ${count} 个附件已经收到并保存在会话里，不过我读不懂它们的内容。`,
    real: '要与真正的模型对话：在“能力 › 供应商”里添加供应商（本机的 Ollama，或任何带地址和密钥的服务）。找到的第一个模型会成为助理和所有智能体的默认模型；想换一个，可以在输入框下方或“能力 › 模型”里选择。',
    lacking: '你添加的供应商现在还不能作答：',
    next: '然后再发一条消息：找到的第一个模型会成为助理和所有智能体的默认模型。',
    words: '在消息里写下这些词，可以看到界面的其他样子（输入 # 可查看每个词的作用）：',
  },
  en: {
    who: 'Hello! I am the scripted agent of the **stand-in daemon**. As long as no model is chosen I answer from scripts, so that every screen of the application works from the first day.',
    // The verb changes with the number: 1 gives “Your attachment has”, 3 gives “Your 3 attachments
    // have”.
    files: (count: number) =>
      `Your ${count === 1 ? 'attachment has' : `${count} attachments have`} arrived and been kept with the conversation, though I cannot make sense of the content.`,
    real: 'To talk to a real model, add a provider under Capabilities › Providers (Ollama on this computer, or any service with an address and a key). The first model that is found becomes the default of the assistant and all agents; choose another below the text field or under Capabilities › Models.',
    lacking: 'What you have added under Capabilities › Providers can’t answer yet:',
    next: 'Then write again: the first model that is found becomes the default of the assistant and all agents.',
    words:
      'Write one of these words in a message to see what else the interface can show (type # for what each of them does):',
  },
};

/**
 * The type asks for an entry for every kind of lack, so a new kind won't compile until it has a
 * text. An address is named just where checking it may help.
 */
const lacks: Readonly<Record<Lack, Wording>> = {
  down: {
    zh: '{name} 没有响应。请启动这个服务，或检查它的地址：{address}',
    en: '{name} does not answer. Start the service, or check its address: {address}',
  },
  key: {
    zh: '{name} 不接受所填的密钥。请在它的设置里填写正确的密钥。',
    en: '{name} does not accept the key. Enter the right one in its settings.',
  },
  foreign: {
    zh: '{name} 没有给出模型列表。请在它的设置里手动添加模型，或检查它的地址：{address}',
    en: '{name} lists no models. Add them by hand in its settings, or check its address: {address}',
  },
  certificate: {
    zh: '这台电脑不信任 {name} 的证书。请把环境变量 NODE_EXTRA_CA_CERTS 设为公司证书文件的路径，然后在菜单里退出应用，再重新启动。',
    en: 'This computer doesn’t trust the certificate of {name}. Set the environment variable NODE_EXTRA_CA_CERTS to the path of your firm’s certificate, then quit the application in its menu and start it again.',
  },
  unsafe: {
    zh: '无法与 {name} 建立安全连接。可能需要先登录当前网络，或者这台电脑的时间不正确。',
    en: 'There is no safe connection to {name}. Perhaps this network wants a log-in first, or this computer’s clock is wrong.',
  },
  failed: {
    zh: '{name} 没有给出模型列表。请在它的设置里测试连通性。',
    en: '{name} didn’t tell its models. Test the connection in its settings.',
  },
  off: { zh: '{name} 已停用。请启用它。', en: '{name} is switched off. Switch it on.' },
  models: {
    zh: '{name} 没有可以对话的模型。请在服务里安装一个，或在它的设置里点击“探测模型”。',
    en: '{name} has no model that one can talk with. Install one there, or press “Find models” in its settings.',
  },
};

/** Names may hold signs that would mean something in an answer. */
const asWritten = (text: string): string => text.replace(/[\\`*_[\]<>~|$#!&]/g, '\\$&');

/**
 * The values are passed as functions because replace would read signs like $& in a plain string as
 * patterns. Each placeholder is filled once, so a text may hold it only once. Backticks are
 * dropped from the address, since a backslash can't escape them inside a code span.
 */
const describeLack = ({ name, address, lack }: LackingProvider, language: Language): string =>
  lacks[lack][language]
    .replace('{name}', () => `**${asWritten(name)}**`)
    .replace('{address}', () => `\`${address.replaceAll('`', '')}\``);

/** The agent's answer to a message that asks for no script. */
export async function introduce(
  agent: AgentActions,
  language: Language,
  attachmentCount: number,
  lacking: readonly LackingProvider[],
): Promise<void> {
  const text = texts[language];
  // Short, so that a small window has room for all of it: the conversation shows the end of an answer.
  const words = scripts.map((script) => `\`${script.word[language]}\``);
  // An empty array spreads to nothing, so a part that doesn't apply leaves no gap. Without
  // attachments or lacking providers, three paragraphs remain: who, real and words.
  const paragraphs = [
    text.who,
    ...(attachmentCount > 0 ? [text.files(attachmentCount)] : []),
    ...(lacking.length > 0
      ? [
          text.lacking,
          lacking.map((provider) => `- ${describeLack(provider, language)}`).join('\n'),
          text.next,
        ]
      : [text.real]),
    `${text.words} ${words.join(' ')}`,
  ];
  // Blank lines part the paragraphs, while the providers were joined by single line breaks and so
  // stay one list.
  await agent.say(paragraphs.join('\n\n'));
}
