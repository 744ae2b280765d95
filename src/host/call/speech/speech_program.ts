import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { VOICE_SAMPLE_RATE } from '../../../shared/api/voice_records';
import { isMissing } from '../../common/replace_file';

const BYTES_PER_SAMPLE = 2;
export const BYTES_PER_SECOND = VOICE_SAMPLE_RATE * BYTES_PER_SAMPLE;

const RUN_GRACE_MS = 1000;
const PROBE_LIMIT_MS = 5000;
const PROBE_GRACE_MS = 500;
const PROBE_SOUND_BYTES = BYTES_PER_SECOND / 10;
const KEPT_ERROR_CHARS = 4096;

const timeRanges = /\[\d{2}:\d{2}:\d{2}\.\d{3}\s*-->\s*\d{2}:\d{2}:\d{2}\.\d{3}\]/g;

/** The speech program, which the user or the application's package brings; nothing when there is none. */
export function findWhisperCli(resourcesPath: string, environment = process.env): string | undefined {
  const candidates = [
    environment.WHISPER_CLI_PATH,
    '/opt/homebrew/bin/whisper-cli',
    '/usr/local/bin/whisper-cli',
    join(resourcesPath, 'bin/whisper-cli'),
  ];
  return candidates.find((path) => path && existsSync(path));
}

/** Samples of one channel, 16 bits each, as a sound file. */
function toWav(samples: Buffer): Buffer {
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  header.writeUInt32LE(36 + samples.length, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16); // The length of the format's description.
  header.writeUInt16LE(1, 20); // Plain samples.
  header.writeUInt16LE(1, 22); // One channel.
  header.writeUInt32LE(VOICE_SAMPLE_RATE, 24);
  header.writeUInt32LE(BYTES_PER_SECOND, 28);
  header.writeUInt16LE(BYTES_PER_SAMPLE, 32);
  header.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34);
  header.write('data', 36);
  header.writeUInt32LE(samples.length, 40);
  return Buffer.concat([header, samples]);
}

/**
 * Whether the program can use the model: it gets a moment of silence to listen to. Undefined when it takes too long to
 * tell.
 */
export async function checkModelLoadable(
  program: string,
  modelPath: string,
  cancelled?: AbortSignal,
): Promise<boolean | undefined> {
  const limit = AbortSignal.timeout(PROBE_LIMIT_MS);
  const signal = cancelled ? AbortSignal.any([cancelled, limit]) : limit;
  const parameters = ['-f', '-', '-d', '10', '--no-prints'];
  try {
    await run(program, modelPath, parameters, Buffer.alloc(PROBE_SOUND_BYTES), signal, PROBE_GRACE_MS);
    return true;
  } catch {
    return limit.aborted ? undefined : false;
  }
}

/** The words in the samples. Ends the program when the signal says so, and fails with its reason. */
export async function transcribe(
  program: string,
  modelPath: string,
  samples: Buffer,
  signal: AbortSignal,
): Promise<string> {
  // A folder that nobody else can read: the text is as private as the words were.
  const folder = await mkdtemp(join(tmpdir(), 'tessarin_stt_'));
  try {
    const prefix = join(folder, 'transcript');
    const output = ['-otxt', '-of', prefix, '--no-prints', '-nt'];
    const parameters = ['-f', '-', '-l', 'auto', ...output];
    await run(program, modelPath, parameters, samples, signal, RUN_GRACE_MS);
    const text = await readFile(`${prefix}.txt`, 'utf8').catch((error: unknown) => {
      if (isMissing(error)) return '';
      throw error;
    });
    return text.replace(timeRanges, '').replaceAll('\r\n', '\n').trim();
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * On Windows the program takes the model's path for one in another code page, and finds none below a folder such as
 * 王伟. So it starts beside the model and gets the bare name.
 */
async function run(
  program: string,
  modelPath: string,
  parameters: string[],
  samples: Buffer,
  signal: AbortSignal,
  graceMs: number,
): Promise<void> {
  signal.throwIfAborted();
  const child = spawn(resolve(program), ['-m', basename(modelPath), ...parameters], {
    cwd: dirname(modelPath),
    stdio: 'pipe',
    windowsHide: true,
  });
  let errorOutput = '';
  let writeError: Error | undefined;
  child.stdout.resume();
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    if (errorOutput.length < KEPT_ERROR_CHARS) errorOutput += text;
  });
  // Mostly the program has ended early, and its own words say why.
  child.stdin.on('error', (error) => {
    writeError = error;
  });
  child.stdin.end(toWav(samples));
  await new Promise<void>((resolve, reject) => {
    const end = () => void terminateProcess(child, graceMs).then(() => reject(signal.reason));
    signal.addEventListener('abort', end, { once: true });
    child.once('error', reject);
    child.once('close', (code) => {
      signal.removeEventListener('abort', end);
      if (signal.aborted) reject(signal.reason);
      else if (code !== 0) reject(new Error(`whisper-cli exited with code ${code}: ${errorOutput}`));
      else if (writeError) reject(writeError);
      else resolve();
    });
  });
}

/** Asks a child to end, and makes it when it won't. */
async function terminateProcess(child: ChildProcess, graceMs: number): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exit = new Promise((resolve) => child.once('exit', resolve));
  child.kill('SIGTERM');
  await Promise.race([exit, wait(graceMs, undefined, { ref: false })]);
  if (child.exitCode === null && child.signalCode === null) child.kill('SIGKILL');
}
