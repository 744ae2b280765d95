/*
 * Keeps one model file in the user's cache folder, tells whether it can be used, and fetches a new
 * one. A download is written beside the final path, measured, tried by the speech program when
 * there is one, and only then moved over the present file, so a failure before the move leaves the
 * old model as it was. `running` links the methods: it bars a second download, shows in the status
 * and gives an abort something to stop and wait for.
 */
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { move } from '../../../platform/move';
import type { VoiceModelDownloadProgress, VoiceModelStatus } from '../../../shared/api/voice_records';
import { HttpFailure, httpGet } from '../http/http_get';
import { receiveFile } from '../http/received_file';
import { checkModelLoadable } from './speech_program';

const MODEL_FILENAME = 'ggml-base.bin';
const OFFICIAL_MODEL_URL = `https://huggingface.co/ggerganov/whisper.cpp/resolve/main/${MODEL_FILENAME}`;
/**
 * This is 141,557,760 bytes. A shorter file counts as invalid without the program being started.
 */
const MIN_VALID_MODEL_BYTES = 135 * 1024 * 1024;
/** The largest models have about three. */
const MOST_MODEL_BYTES = 4 * 1024 ** 3;
/**
 * Five minutes serve both as the request's idle limit and as the age at which a leftover counts as
 * broken off, so a download elsewhere that still writes keeps its file.
 */
const DOWNLOAD_IDLE_LIMIT_MS = 300_000;

function resolveModelDirectory(environment: NodeJS.ProcessEnv): string {
  // Taken as it stands, with no application folder added below it.
  if (environment.TESSARIN_MODEL_DIR) return environment.TESSARIN_MODEL_DIR;
  const home = homedir();
  switch (process.platform) {
    case 'darwin':
      return join(home, 'Library', 'Caches', 'tessarin', 'models');
    case 'win32':
      return join(environment.LOCALAPPDATA || join(home, 'AppData', 'Local'), 'tessarin', 'cache', 'models');
    default:
      return join(environment.XDG_CACHE_HOME || join(home, '.cache'), 'tessarin', 'models');
  }
}

/** The file from which the speech program knows how words sound. */
export class SpeechModel {
  readonly path: string;
  private readonly url: string;
  /** Of the file with this time of change. */
  private verdict: { mtimeMs: number; isValid: Promise<boolean> } | undefined;
  /**
   * Set only while a download runs. `end` never rejects, so that waiting for it can't raise the
   * download's own failure.
   */
  private running: { controller: AbortController; end: Promise<unknown> } | undefined;

  constructor(
    private readonly findProgram: () => string | undefined,
    environment = process.env,
    /** A shorter file is no whole model. */
    private readonly minValidBytes = MIN_VALID_MODEL_BYTES,
  ) {
    this.path = join(resolveModelDirectory(environment), MODEL_FILENAME);
    this.url = environment.TESSARIN_MODEL_URL?.trim() || OFFICIAL_MODEL_URL;
  }

  /** With `isQuick` any whole file is valid: the program may need long to load it. */
  async getStatus(isQuick = false): Promise<VoiceModelStatus> {
    const file = await stat(this.path).catch(() => undefined);
    const isWhole = file !== undefined && file.size >= this.minValidBytes;
    return {
      exists: file !== undefined,
      valid: isWhole && (isQuick || (await this.isLoadable(file))),
      sizeBytes: file?.size ?? 0,
      modelPath: this.path,
      downloading: this.running !== undefined,
    };
  }

  /** Puts a new file in the place of the present one once it has proved good. */
  async download(onProgress: (progress: VoiceModelDownloadProgress) => void): Promise<void> {
    if (this.running) throw new Error('Model download already in progress.');
    const controller = new AbortController();
    // Nothing is awaited between the check above and setting `running`, so two calls can't both
    // get past the check.
    const work = this.fetchModel(controller.signal, onProgress);
    this.running = { controller, end: work.catch(() => undefined) };
    try {
      await work;
    } catch (error) {
      // An abort surfaces as different errors depending on the step it hits, even as a failed
      // probe, so the signal decides the message and is asked first.
      if (controller.signal.aborted) throw new Error('Download aborted');
      if (error instanceof HttpFailure && error.reason === 'redirects')
        throw new Error('Too many HTTP redirects while downloading model.');
      throw error;
    } finally {
      this.running = undefined;
    }
  }

  async abortDownload(): Promise<void> {
    // Waiting for `end` means that the temporary file has been dealt with when this returns. With
    // no download running, both lines do nothing.
    this.running?.controller.abort();
    await this.running?.end;
  }

  private isLoadable({ mtimeMs }: { mtimeMs: number }): Promise<boolean> {
    // One probe serves each time of change: calls that come while it runs share its promise, and a
    // replaced file with another time is probed again.
    if (this.verdict?.mtimeMs !== mtimeMs) {
      const program = this.findProgram();
      // A busy machine says nothing against the model.
      const check = program ? checkModelLoadable(program, this.path) : Promise.resolve(true);
      // The default turns undefined, a probe that ran out of time, into true; only a plain false
      // counts against the model.
      const isValid = check.then((isLoadable = true) => isLoadable);
      const verdict = { mtimeMs, isValid };
      this.verdict = verdict;
      // Perhaps the machine was only busy: a bad verdict holds for this once.
      void isValid.then((isGood) => {
        // The comparison keeps a late bad result from wiping a newer verdict, made after the file
        // changed.
        if (!isGood && this.verdict === verdict) this.verdict = undefined;
      });
    }
    return this.verdict.isValid;
  }

  /** Downloads that ended with their process. Another application may be fetching the model just now. */
  private async removeBrokenOff(): Promise<void> {
    const folder = dirname(this.path);
    const names = (await readdir(folder)).filter((name) => name.startsWith(`${basename(this.path)}.tmp.`));
    for (const path of names.map((name) => join(folder, name))) {
      // A file that vanished since the listing gets the present time, so its age is about zero and
      // it is passed over.
      const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }));
      if (Date.now() - mtimeMs > DOWNLOAD_IDLE_LIMIT_MS) await rm(path, { force: true });
    }
  }

  private async fetchModel(
    signal: AbortSignal,
    onProgress: (progress: VoiceModelDownloadProgress) => void,
  ): Promise<void> {
    const temporary = `${this.path}.tmp.${Date.now()}`;
    // Must come first: `removeBrokenOff` lists this folder and would fail if it didn't exist.
    await mkdir(dirname(this.path), { recursive: true });
    await this.removeBrokenOff();
    const answer = await httpGet(this.url, {
      signal,
      idleLimitMs: DOWNLOAD_IDLE_LIMIT_MS,
      // A redirect can't leave the encrypted connection.
      protocols: [URL.canParse(this.url) ? new URL(this.url).protocol : 'https:'],
    });
    if (answer.status !== 200) {
      // Nobody will read this body, so it is closed here rather than left open.
      answer.body.destroy();
      throw new Error(`Model download failed with HTTP status ${answer.status}`);
    }
    const totalBytes = answer.contentLength;
    try {
      const { bytes } = await receiveFile(answer.body, temporary, {
        mostBytes: MOST_MODEL_BYTES,
        onBytes(bytesDownloaded) {
          // With 50 of 200 bytes this gives 25. Without a known length it stays 0, which also
          // avoids dividing by zero.
          const percent = totalBytes > 0 ? Math.round((bytesDownloaded / totalBytes) * 100) : 0;
          onProgress({ bytesDownloaded, totalBytes, percent });
        },
      });
      if (bytes < this.minValidBytes)
        throw new Error(`Downloaded model file too small (${bytes} bytes). Download corrupted.`);
      // Stricter than `isLoadable`: a probe that runs out of time refuses the new file. Without a
      // program the size alone decides.
      const program = this.findProgram();
      if (program && !(await checkModelLoadable(program, temporary, signal)))
        throw new Error('Downloaded model failed whisper context initialization probe.');
      // Catches an abort that came too late for the steps above to notice, before the present
      // model is replaced.
      signal.throwIfAborted();
      await move(temporary, this.path);
    } finally {
      // After a successful move nothing is left under this name, which `force` allows.
      await rm(temporary, { force: true });
    }
  }
}
