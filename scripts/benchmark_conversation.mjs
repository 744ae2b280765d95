// How fast a conversation of 2,000 messages opens, and whether it keeps up with the screen while it is scrolled and
// while an answer streams in.
import { atPart, withBenchmarkPage } from './benchmark_page.mjs';

const describe = (frames) => {
  const total = frames.reduce((sum, time) => sum + time, 0);
  return `${((frames.length / total) * 1000).toFixed(0)} frames a second, 99th of 100 ${atPart(frames, 0.99).toFixed(0)} ms`;
};

await withBenchmarkPage('conversation_list', async (page) => {
  const result = await page.evaluate(() => window.measureConversation());
  console.log(
    `2,000 messages open in ${result.openMs.toFixed(0)} ms, the next 2,000 in ${result.changeMs.toFixed(0)} ms.`,
  );
  console.log(`At rest, as a measure of this machine: ${describe(result.restFrames)}.`);
  console.log(`Scrolled by 80 pixels a frame: ${describe(result.scrollFrames)}.`);
  console.log(`While an answer streams in: ${describe(result.streamFrames)}.`);
});
