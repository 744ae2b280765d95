/*
 * These scenes show the course of a turn: reasoning, a plan, work given to a colleague, a long
 * wait, a very long answer, and three ways to break off. Those three say something first and then
 * throw, so that the turn ends after it has visibly begun; the kind of error thrown is what sets
 * them apart. Silence and the long answer read `amount`, the number behind the word, and have a
 * default for when there is none.
 */
import { BrokenStream } from '../chat/broken_stream';
import { Refusal } from '../common/refusal';
import type { Script } from './script';

const DEFAULT_SILENCE_SECONDS = 60;
const DEFAULT_LONG_WORDS = 5000;
const WORDS_PER_PARAGRAPH = 60;

const vocabulary = 'the agent reads each line and writes down what it has found so far'.split(' ');

function longText(wordCount: number): string {
  // The words go round in a circle: the vocabulary has 14, so index 14 starts again with "the".
  // The remainder always lies within the list, and the empty string is there only for the type
  // checker.
  const words = Array.from({ length: wordCount }, (_, index) => vocabulary[index % vocabulary.length] ?? '');
  const paragraphs: string[] = [];
  // The last paragraph takes what is left. 5000 words give 83 paragraphs of 60 and one of 20; 0
  // words give an empty text.
  for (let start = 0; start < words.length; start += WORDS_PER_PARAGRAPH) {
    paragraphs.push(words.slice(start, start + WORDS_PER_PARAGRAPH).join(' '));
  }
  return paragraphs.join('\n\n');
}

export const turnScripts: readonly Script[] = [
  {
    word: { zh: '思考', en: 'reasoning' },
    shows: { zh: '回答之前的思考过程', en: 'the reasoning before an answer' },
    async play({ agent, word }) {
      await agent.think(
        word({
          zh: '用户想看思考过程。我先把问题拆开：要回答什么，需要哪些资料，哪一步最容易出错。资料都在手边，可以直接作答。',
          en: 'The user wants to see reasoning. First I take the question apart: what is asked, what do I need, where could it go wrong? Everything is at hand, so I can answer.',
        }),
      );
      await agent.say(
        word({ zh: '想好了：答案是 42。', en: 'I have thought it through: the answer is 42.' }),
      );
    },
  },
  {
    word: { zh: '计划', en: 'plan' },
    shows: { zh: '逐步完成的待办清单', en: 'a list of steps that are done one by one' },
    async play({ agent, word }) {
      const titles = [
        word({ zh: '阅读现有代码', en: 'Read the code' }),
        word({ zh: '修改问候语', en: 'Change the greeting' }),
        word({ zh: '运行测试', en: 'Run the tests' }),
      ];
      // Runs once more than there are steps. With three titles, `done` goes from 0 to 3: at 1 the
      // first step is completed, the second in progress and the third pending; at 3 all are
      // completed and no title is left to say.
      for (let done = 0; done <= titles.length; done += 1) {
        // The whole list is sent each time, with every status worked out anew from `done`.
        await agent.plan(
          titles.map((title, index) => ({
            title,
            status: index < done ? 'completed' : index === done ? 'in_progress' : 'pending',
          })),
        );
        const title = titles[done];
        if (title) await agent.say(`${done + 1}. ${title}`);
        await agent.pause(300);
      }
      await agent.say(word({ zh: '计划中的步骤都完成了。', en: 'Every step of the plan is done.' }));
    },
  },
  {
    word: { zh: '委派', en: 'delegate' },
    shows: {
      zh: '项目组的主理人把工作交给另一位成员',
      en: 'the lead of a project group giving work to another member',
    },
    async play({ agent, word }) {
      const message = word({
        zh: '请先思考，再用工具核对，最后给我一张表格。',
        en: 'reasoning, then tools, then a table',
      });
      // Without a colleague there is nothing to take apart below, so the scene says so and ends
      // here.
      const work = agent.assign(message);
      if (!work) {
        await agent.say(
          word({ zh: '这里没有其他成员可以接手。', en: 'There is nobody else here to take it.' }),
        );
        return;
      }
      await agent.say(word({ zh: '这件事交给更合适的同事。', en: 'A colleague is better at this.' }));
      const { recipient, getAnswer } = work;
      // `getAnswer` is passed on uncalled, so the tool call decides when the colleague's work
      // runs, and its outcome becomes the result of that call.
      await agent.runTool({ name: 'chat.send', arguments: { recipient, message } }, getAnswer);
      await agent.say(
        word({ zh: '同事已经完成，结果在上面。', en: 'My colleague is done; the result is above.' }),
      );
    },
  },
  {
    word: { zh: '回合失败', en: 'turn-failure' },
    shows: { zh: '中途失败的回合', en: 'a turn that fails half-way' },
    async play({ agent, word }) {
      await agent.say(word({ zh: '我正要开始……', en: 'I was just about to begin…' }));
      // A plain error, thrown once the first words have been awaited, so the turn fails after part
      // of an answer.
      throw new Error(
        word({
          zh: '模型服务没有响应（演示用的失败）。',
          en: 'The model did not answer (a failure for show).',
        }),
      );
    },
  },
  {
    word: { zh: '沉默', en: 'silence' },
    shows: {
      zh: '长时间没有任何事件；可加秒数，如“沉默 5”',
      en: 'a long time without any event; "silence 5" for five seconds',
    },
    async play({ agent, word, amount }) {
      await agent.say(word({ zh: '我需要安静一会儿。', en: 'I need a moment of silence.' }));
      // Seconds become milliseconds: "silence 5" pauses for 5000. Only a missing number falls back
      // to 60 seconds; a 0 is kept and means no pause.
      await agent.pause((amount ?? DEFAULT_SILENCE_SECONDS) * 1000);
      await agent.say(word({ zh: '我回来了。', en: 'I am back.' }));
    },
  },
  {
    word: { zh: '未完成', en: 'unfinished' },
    shows: { zh: '没有完成事件就结束的回答', en: 'an answer that ends without being finished' },
    async play({ agent, word }) {
      await agent.say(word({ zh: '这句话说到一半就', en: 'This sentence breaks off in the' }));
      // Carries no cause, unlike the stream error below, which wraps a refusal with a message to
      // show.
      throw new BrokenStream();
    },
  },
  {
    word: { zh: '流错误', en: 'stream-error' },
    shows: { zh: '以错误结束的流', en: 'a stream that ends with an error' },
    async play({ agent, word }) {
      await agent.say(word({ zh: '连接马上会出错。', en: 'The connection is about to fail.' }));
      const message = word({
        zh: '上游连接已断开（演示）。',
        en: 'The upstream connection was lost (for show).',
      });
      throw new BrokenStream(new Refusal('unavailable', message));
    },
  },
  {
    word: { zh: '长文', en: 'long-answer' },
    shows: {
      zh: '很长的回答；可加词数，如“长文 10000”',
      en: 'a very long answer; "long-answer 10000" for ten thousand words',
    },
    async play({ agent, amount }) {
      // As with silence, a 0 is kept and gives an empty text; only null means 5000 words.
      await agent.say(longText(amount ?? DEFAULT_LONG_WORDS), { hurried: true });
    },
  },
];
