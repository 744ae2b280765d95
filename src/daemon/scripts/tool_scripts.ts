/*
 * Each scene below has the agent talk and make tool calls whose arguments and results are written
 * out here, so a reader sees what a call looks like without a model choosing it. The texts at the
 * top serve as the content of a diff and of a terminal. A scene awaits its steps one after
 * another, since their order is the order of the story, and `word` picks the language for each
 * sentence. Two scenes depend on what the agent gives back: the approval one on whether the call
 * went ahead, the background one on the address of a produced file.
 */
import { samplePicture } from '../projects/sample_picture';
import type { Script } from './script';

/**
 * The counts in the hunk header have to match its lines: four unchanged lines and one removed make
 * 5 before, the same four and two added make 6 after. The line that looks empty holds a single
 * space, the mark of an unchanged line, and must keep it. Backticks and `${` are escaped so that
 * they reach the diff as text.
 */
const patch = `--- a/src/greeting.ts
+++ b/src/greeting.ts
@@ -1,5 +1,6 @@
 export function greet(name: string): string {
-  return 'Hello ' + name;
+  const shown = name.trim() || 'stranger';
+  return \`Hello \${shown}!\`;
 }
 
 export const languages = ['zh', 'en'];
`;

const testOutput = `> greeting@1.0.0 test
> run tests

 ✓ greets by name (2 ms)
 ✓ greets a stranger (1 ms)

Tests  2 passed (2)
`;

export const toolScripts: readonly Script[] = [
  {
    word: { zh: '工具', en: 'tools' },
    shows: { zh: '连续几次工具调用，其中一次失败', en: 'several tool calls in a row, one of them failing' },
    async play({ agent, word }) {
      await agent.say(word({ zh: '我先看看项目里有什么。', en: 'Let me look at what the project holds.' }));
      await agent.useTool({
        name: 'file.list',
        arguments: { path: '.' },
        result: { entries: ['README.md', 'landscape.png', 'src/greeting.ts'] },
      });
      await agent.useTool({
        name: 'file.read',
        arguments: { path: 'src/greeting.ts' },
        result: "export function greet(name: string): string {\n  return 'Hello ' + name;\n}\n",
      });
      // The failure is handed over as a value, an `error` beside a null result. Nothing is thrown,
      // so the scene goes on to the next call.
      await agent.useTool({
        name: 'file.read',
        arguments: { path: 'src/missing.ts' },
        result: null,
        error: 'ENOENT: no such file: src/missing.ts',
      });
      await agent.useTool({
        name: 'file.grep',
        arguments: { pattern: 'greet', path: 'src' },
        result: { matches: [{ path: 'src/greeting.ts', line: 1 }] },
      });
      await agent.say(
        word({
          zh: '找到了：`greet` 定义在 `src/greeting.ts`，另一个文件并不存在。',
          en: 'Found it: `greet` stands in `src/greeting.ts`; the other file does not exist.',
        }),
      );
    },
  },
  {
    word: { zh: '差异', en: 'diff' },
    shows: { zh: '一次文件修改，以差异形式显示', en: 'a change to a file, shown as a diff' },
    async play({ agent, word }) {
      await agent.useTool({
        name: 'file.patch',
        arguments: { path: 'src/greeting.ts', diff: patch },
        result: { ok: true, path: 'src/greeting.ts', diff: patch },
      });
      await agent.say(word({ zh: '空名字现在也有问候了。', en: 'An empty name is greeted now, too.' }));
    },
  },
  {
    word: { zh: '终端', en: 'terminal' },
    shows: { zh: '一条命令和它的终端输出', en: 'a command with its terminal output' },
    async play({ agent, word }) {
      // The duration is stated, not measured: 1200 stands for a command of 1.2 seconds.
      await agent.useTool({
        name: 'shell.run',
        arguments: { command: 'npm test' },
        result: { stdout: testOutput, stderr: '', exit_code: 0 },
        durationMs: 1200,
      });
      await agent.say(word({ zh: '测试全部通过。', en: 'All tests pass.' }));
    },
  },
  {
    word: { zh: '搜索', en: 'search' },
    shows: { zh: '一次联网检索和它的来源', en: 'a web search with its sources' },
    async play({ agent, word }) {
      // Each host yields one result, so five hosts give five sources. The host itself serves as
      // the title and as part of the address and snippet.
      const sites = ['example.com', 'example.org', 'example.net', 'www.iana.org', 'www.rfc-editor.org'];
      await agent.useTool({
        name: 'http.search',
        arguments: { query: 'reserved example domains' },
        result: {
          results: sites.map((site) => ({ url: `https://${site}/`, title: site, snippet: `About ${site}` })),
        },
        durationMs: 600,
      });
      await agent.say(
        word({
          zh: '这些域名是为文档示例保留的，来源见上方。',
          en: 'These names are reserved for examples; the sources are listed above.',
        }),
      );
    },
  },
  {
    word: { zh: '审批', en: 'approval' },
    shows: { zh: '等待你批准的工具调用', en: 'a tool call that waits for your approval' },
    async play({ agent, word }) {
      // The result is written down before anybody has decided, so only the returned value tells
      // whether the call went ahead. The closing sentence has to follow it, or a declined command
      // would be reported as done.
      const hasRun = await agent.useTool({
        name: 'shell.run',
        arguments: { command: 'rm -r build' },
        result: { stdout: "removed 'build'\n", stderr: '', exit_code: 0 },
        approvalReason: word({ zh: '这条命令会删除文件。', en: 'This command deletes files.' }),
      });
      await agent.say(
        hasRun
          ? word({
              zh: '已获批准，命令执行完毕（只是演示，没有删除任何东西）。',
              en: 'Approved, and done. (Only a show: nothing was deleted.)',
            })
          : word({ zh: '好的，我没有执行这条命令。', en: 'Very well, I have left it alone.' }),
      );
    },
  },
  {
    word: { zh: '后台', en: 'background' },
    shows: {
      zh: '在后台继续运行并产出文件的任务',
      en: 'a task that runs on in the background and produces a file',
    },
    async play({ agent, word }) {
      // The handle ties the later reports to this one task; progress and files both go through it.
      const execution = await agent.startExecution('shell.run', { command: 'render landscape' });
      // Three reports with a pause of 400 ms after each keep the task visibly under way for at
      // least 1.2 seconds before the file arrives.
      for (const progress of ['25%', '50%', '75%']) {
        await agent.reportExecution(execution, { progress });
        await agent.pause(400);
      }
      const files = [{ name: 'landscape.png', bytes: samplePicture }];
      // A report with files gives back a list of what to show them by. One file goes in, so the
      // first entry is the picture, and the sentence below embeds it as a Markdown image.
      const [picture] = await agent.reportExecution(execution, { files });
      await agent.say(`${word({ zh: '图片画好了：', en: 'The picture is ready:' })}\n\n![](${picture})`);
    },
  },
  {
    word: { zh: '浏览器', en: 'browser' },
    shows: { zh: '智能体操作浏览器时的实时画面', en: 'the live picture of a browser that the agent drives' },
    async play({ agent, word }) {
      const url = 'https://example.com/landscape';
      await agent.useTool({ name: 'browser.open', arguments: { url }, result: { ok: true, url } });
      // Twenty frames, 100 ms apart, make about two seconds of live picture. The image stays the
      // same throughout; only the frame number rises, from 1 to 20.
      for (let frame = 1; frame <= 20; frame += 1) {
        await agent.showBrowser(samplePicture, frame);
        await agent.pause(100);
      }
      await agent.say(word({ zh: '这就是页面上的风景。', en: 'This is the landscape on the page.' }));
    },
  },
  {
    word: { zh: '反馈', en: 'feedback' },
    shows: { zh: '智能体上报一个工具的问题', en: 'a report of a problem with a tool' },
    async play({ agent, word }) {
      // One object serves both as the report that is filed and as the arguments of the call that
      // is shown, so the two cannot differ.
      const report = {
        toolName: '@tessarin.core:file.grep',
        title: word({ zh: '检索不支持多行', en: 'The search knows no lines' }),
        problem: word({ zh: '1. 跨行的内容搜不到。', en: '1. What spans two lines is not found.' }),
        suggestion: word({ zh: '增加多行模式。', en: 'Add a mode for several lines.' }),
      };
      // Filed before the call is shown, because the result of that call carries the id.
      const feedbackId = agent.giveFeedback(report);
      await agent.useTool({ name: 'feedback', arguments: report, result: { feedbackId } });
      await agent.say(word({ zh: '问题已经上报。', en: 'I have reported the problem.' }));
    },
  },
];
