import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type JsonRecord, listOf, recordOf } from '../../../shared/api/json_record';
import { isText } from '../../../shared/api/json_value';
import { atomicWriteJson, readJsonRecord, textMember } from '../../common/json_file';
import { replaceByLinkSync } from '../../common/replace_file';
import { DAEMON_FILE_NAME, resolveInstalledDaemon } from '../daemon_proc/daemon_path_resolver';
import type { BuildMeta } from './build_meta';
import { resolveDaemonMetaPath } from './daemon_meta';
import { resolveActiveRendererMetaPath, resolveRuntimeRendererRoot } from './runtime_renderer';

const TRIAL_PARTS = ['renderer', 'daemon'] as const;

/** The parts of an update without which no window or no daemon may be there. */
export type TrialPart = (typeof TRIAL_PARTS)[number];

interface Trial {
  version: string;
  /** The build that installed it, and for which alone its parts are. */
  build: Pick<BuildMeta, 'appVersion' | 'mainProcessHash'>;
  parts: TrialPart[];
  /** All its files have taken their places. */
  isInstalled: boolean;
  /** Those that a window or the host has started. */
  used: TrialPart[];
  /** Those that have worked since. */
  proven: TrialPart[];
}

/**
 * Why an update has to go: it has shown that it doesn't start, something ended too early to tell, or nothing speaks
 * against it.
 */
export type TrialEnd = 'failed' | 'doubtful' | 'unused';

const MOST_FAILED_VERSIONS = 20;

const partsOf = (value: unknown): TrialPart[] => TRIAL_PARTS.filter((part) => listOf(value).includes(part));

/**
 * An installed update on trial: until all its parts have worked, what they replaced is kept and can take its place
 * again. Versions that failed are remembered for good. A power cut or a full disk may be all that was wrong with a
 * doubtful one, so it can be installed once more.
 */
export class UpdateTrial {
  private trial: Trial | undefined;
  private failedVersions: string[];
  private doubtfulVersion: string;
  /** By part, the installation that has worked last. */
  private readonly worked: Record<TrialPart, string>;

  constructor(private readonly dataDir: string) {
    const record = readJsonRecord(this.recordPath) ?? {};
    this.failedVersions = listOf(record.failedVersions).filter(isText);
    this.doubtfulVersion = textMember(record, 'doubtfulVersion');
    const worked = recordOf(record.worked);
    this.worked = { renderer: textMember(worked, 'renderer'), daemon: textMember(worked, 'daemon') };
    const trial = recordOf(record.trial);
    const build = recordOf(trial.build);
    const version = textMember(trial, 'version');
    if (!version) return;
    this.trial = {
      version,
      build: {
        appVersion: textMember(build, 'appVersion'),
        mainProcessHash: textMember(build, 'mainProcessHash'),
      },
      parts: partsOf(trial.parts),
      isInstalled: trial.isInstalled === true,
      used: partsOf(trial.used),
      proven: partsOf(trial.proven),
    };
  }

  get version(): string | undefined {
    return this.trial?.version;
  }

  get lastFailedVersion(): string | undefined {
    return this.failedVersions.at(-1);
  }

  hasFailed(version: string): boolean {
    return this.failedVersions.includes(version);
  }

  get isInstalled(): boolean {
    return this.trial?.isInstalled === true;
  }

  /** Whether the part has yet to work. */
  isOpen(part: TrialPart): boolean {
    const { parts = [], proven = [] } = this.trial ?? {};
    return this.isInstalled && parts.includes(part) && !proven.includes(part);
  }

  /** Whether the part was started. */
  isUsed(part: TrialPart): boolean {
    return this.trial?.used.includes(part) === true;
  }

  /** Whether the part was started and has never worked. */
  isSuspect(part: TrialPart): boolean {
    return this.isOpen(part) && this.isUsed(part);
  }

  fits({ appVersion, mainProcessHash }: BuildMeta): boolean {
    const build = this.trial?.build;
    return !build || (build.appVersion === appVersion && build.mainProcessHash === mainProcessHash);
  }

  /** To be called before the parts are replaced; `complete` follows when they all have been. */
  begin(version: string, { appVersion, mainProcessHash }: BuildMeta, parts: TrialPart[]): void {
    if (parts.length === 0) return;
    const earlier = this.trial;
    // What an unproven update had replaced is still the last that worked.
    for (const part of parts) if (!earlier?.parts.includes(part)) this.keep(part, version);
    const stays = (part: TrialPart) => !parts.includes(part);
    this.change({
      version,
      build: { appVersion, mainProcessHash },
      parts: [...(earlier?.parts.filter(stays) ?? []), ...parts],
      isInstalled: false,
      used: earlier?.used.filter(stays) ?? [],
      proven: earlier?.proven.filter(stays) ?? [],
    });
  }

  complete(): void {
    if (this.trial) this.change({ ...this.trial, isInstalled: true });
  }

  /** Takes on trial what was installed by somebody who didn't do so, such as an earlier build of the application. */
  adopt({ appVersion, mainProcessHash }: BuildMeta, isInUse: (part: TrialPart) => boolean): void {
    if (this.trial) return;
    const parts = TRIAL_PARTS.filter((part) => {
      const installation = this.identify(part);
      return installation !== '' && installation !== this.worked[part] && isInUse(part);
    });
    const [first] = parts;
    if (!first) return;
    this.forgetFormer();
    this.note({
      version: textMember(this.readMeta(first), 'version'),
      build: { appVersion, mainProcessHash },
      parts,
      isInstalled: true,
      used: [],
      proven: [],
    });
  }

  use(part: TrialPart): void {
    if (this.trial && this.isOpen(part) && !this.isSuspect(part))
      this.note({ ...this.trial, used: [...this.trial.used, part] });
  }

  prove(part: TrialPart): void {
    if (!this.trial || !this.isOpen(part)) return;
    const proven = [...this.trial.proven, part];
    this.worked[part] = this.identify(part);
    const isOver = this.trial.parts.every((each) => proven.includes(each));
    if (isOver) this.doubtfulVersion = '';
    if (this.note(isOver ? undefined : { ...this.trial, proven }) && isOver) this.forgetFormer();
  }

  /** The application ends before anybody could judge: the next start is the first again. */
  postpone(): void {
    const { trial } = this;
    if (trial && TRIAL_PARTS.some((part) => this.isSuspect(part)))
      this.note({ ...trial, used: trial.used.filter((part) => trial.proven.includes(part)) });
  }

  /** Puts back what served before. Answers whether the version counts as failed now. */
  giveUp(end: TrialEnd): boolean {
    const { trial } = this;
    if (!trial) return false;
    try {
      // Every step can be done again, should the application end in between.
      for (const part of trial.parts) this.restore(part);
    } catch (error) {
      // The trial goes on, and with it the attempts to end it.
      console.error('[update_trial] The version before could not be put back:', error);
      return false;
    }
    const { version } = trial;
    const hasFailed = end === 'failed' || (end === 'doubtful' && this.doubtfulVersion === version);
    if (hasFailed) {
      const others = this.failedVersions.filter((each) => each !== version);
      this.failedVersions = [...others, version].slice(-MOST_FAILED_VERSIONS);
    }
    if (end !== 'unused') this.doubtfulVersion = hasFailed ? '' : version;
    if (this.note(undefined)) this.forgetFormer();
    return hasFailed;
  }

  private get recordPath(): string {
    return join(this.dataDir, 'runtime', 'update-trial.json');
  }

  private readMeta(part: TrialPart): JsonRecord {
    const { dataDir } = this;
    const path =
      part === 'renderer' ? resolveActiveRendererMetaPath(dataDir) : resolveDaemonMetaPath(dataDir);
    return readJsonRecord(path) ?? {};
  }

  /** Tells one installation from the next; empty without any. */
  private identify(part: TrialPart): string {
    const meta = this.readMeta(part);
    return `${textMember(meta, 'version')} ${textMember(meta, 'installedAt')}`.trim();
  }

  /** The files by which a part is found, each with the place where the former one is kept. */
  private filesOf(part: TrialPart): [current: string, former: string][] {
    const bin = join(this.dataDir, 'bin');
    return part === 'renderer'
      ? [
          [
            resolveActiveRendererMetaPath(this.dataDir),
            join(resolveRuntimeRendererRoot(this.dataDir), 'former.json'),
          ],
        ]
      : [
          [resolveInstalledDaemon(this.dataDir), join(bin, `former.${DAEMON_FILE_NAME}`)],
          [resolveDaemonMetaPath(this.dataDir), join(bin, 'former.reraviziv.meta.json')],
        ];
  }

  private keep(part: TrialPart, version: string): void {
    const files = this.filesOf(part);
    // The same version again would take the place of its own folder.
    const isOther =
      part === 'daemon' || readJsonRecord(resolveActiveRendererMetaPath(this.dataDir))?.version !== version;
    const isThere = isOther && files.every(([current]) => existsSync(current));
    for (const [current, former] of files) {
      if (isThere) replaceByLinkSync(current, former);
      else rmSync(former, { force: true });
    }
  }

  private restore(part: TrialPart): void {
    for (const [current, former] of this.filesOf(part)) {
      if (existsSync(former)) replaceByLinkSync(former, current);
      else rmSync(current, { force: true });
    }
  }

  private forgetFormer(): void {
    for (const [, former] of TRIAL_PARTS.flatMap((part) => this.filesOf(part)))
      rmSync(former, { force: true });
  }

  /** What works goes on working when this can't be written down: the next start then judges the update again. */
  private note(trial: Trial | undefined): boolean {
    try {
      this.change(trial);
      return true;
    } catch (error) {
      console.warn('[update_trial] not written:', error);
      return false;
    }
  }

  private change(trial: Trial | undefined): void {
    this.trial = trial;
    const { failedVersions, doubtfulVersion, worked } = this;
    atomicWriteJson(this.recordPath, { trial, failedVersions, doubtfulVersion, worked });
  }
}
