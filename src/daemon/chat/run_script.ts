/*
 * Answers a prompt with one fixed introduction, in Chinese or in English.
 */
import type { AgentVoice } from './agent_voice';

const introduction = {
  zh: '我是替身守护进程：没有真正的模型在运行，我按脚本作答，好让应用从第一天起就能使用。要连接真正的守护进程，请把 `TESSARIN_DAEMON_PATH` 设为它的可执行文件并重新启动。',
  en: 'I am the stand-in daemon: no real model is running, and I answer from scripts so that the application works from the first day. To talk to the real daemon, set `TESSARIN_DAEMON_PATH` to its executable and start again.',
};

export async function runScript(agent: AgentVoice, prompt: string): Promise<void> {
  // One character from U+3400 to U+9FFF is enough for Chinese; an empty prompt gets English.
  const language = /[\u3400-\u9fff]/.test(prompt) ? 'zh' : 'en';
  await agent.say(introduction[language]);
}
