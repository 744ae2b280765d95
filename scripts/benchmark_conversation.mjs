// How fast a conversation of 2,000 messages opens, and whether it keeps up with the screen while it is scrolled and
// while an answer streams in. The page's work is its processor time, which other programs don't lengthen.
import { atPart, withBenchmarkPage } from './benchmark_page.mjs';

await withBenchmarkPage('conversation_list', async (page) => {
  const devtools = await page.createCDPSession();
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const readWorkMs = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration').value;
  };
  const run = async (name) => {
    const start = await readWorkMs();
    const frames = await page.evaluate((key) => window.conversationBenchmark[key](), name);
    return { frames, workMs: (await readWorkMs()) - start };
  };
  const open = async (what, name) => {
    const { frames, workMs } = await run(name);
    console.log(`${what}: ${frames[0].toFixed(0)} ms, ${workMs.toFixed(0)} ms of work.`);
  };
  const follow = async (what, name) => {
    const { frames, workMs } = await run(name);
    const pace = 1000 / (frames.reduce((sum, time) => sum + time, 0) / frames.length);
    console.log(
      `${what}: ${pace.toFixed(0)} frames a second, 99 of 100 within ${atPart(frames, 0.99).toFixed(0)} ms, ` +
        `${(workMs / frames.length).toFixed(1)} ms of work each.`,
    );
  };
  await open('2,000 messages open', 'open');
  await open('2,000 others after them', 'change');
  await follow('At rest', 'rest');
  await follow('Scrolled by 80 pixels a frame', 'scroll');
  await follow('While an answer streams in', 'stream');
});
