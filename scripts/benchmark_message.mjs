// How much work each frame of a streamed answer of 20,000 characters takes, and whether it grows with the answer. The
// page is a built one, opened from its file under a strict policy.
import { atPart, withBenchmarkPage } from './benchmark_page.mjs';

const FRAME_MS = 1000 / 60;

await withBenchmarkPage('message_stream', async (page) => {
  const { frames, seconds, redraws } = await page.evaluate(() => window.measureMessageStream());

  const quarter = Math.floor(frames.length / 4);
  const describe = (values) =>
    `${atPart(values, 0.5).toFixed(2)} ms, 99th of 100 ${atPart(values, 0.99).toFixed(2)} ms`;
  console.log(
    `${frames.length} frames in ${seconds.toFixed(1)} s (${(frames.length / seconds).toFixed(0)} a second).`,
  );
  console.log(`Work a frame in the first quarter: ${describe(frames.slice(0, quarter))}`);
  console.log(`Work a frame in the last quarter:  ${describe(frames.slice(-quarter))}`);
  console.log(
    `Frames with more than ${FRAME_MS.toFixed(1)} ms of work: ${frames.filter((time) => time > FRAME_MS).length}.`,
  );
  console.log(`Changes in finished blocks: ${redraws}.`);
});
