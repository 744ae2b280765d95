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

interface Update {
  version: string;
  /** The build that fetched it, and for which alone its parts are. */
  build: Pick<BuildMeta, 'appVersion' | 'mainProcessHash'>;
  parts: TrialPart[];
}

interface Trial extends Update {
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

function readUpdate(value: unknown): Update | undefined {
  const record = recordOf(value);
  const build = recordOf(record.build);
  const version = textMember(record, 'version');
  if (!version) return undefined;
  return {
    version,
    build: {
      appVersion: textMember(build, 'appVersion'),
      mainProcessHash: textMember(build, 'mainProcessHash'),
    },
    parts: partsOf(record.parts),
  };
}

const isFor = ({ build }: Update, { appVersion, mainProcessHash }: BuildMeta): boolean =>
  build.appVersion === appVersion && build.mainProcessHash === mainProcessHash;

/**
 * An update on its way into use. It lies ready in a folder of its own until it takes the place of what serves, which
 * takes no time. Then it is on trial: until all its parts have worked, what they replaced is kept and can come back.
 * Versions that failed are remembered for good. A power cut or a full disk may be all that was wrong with a doubtful
 * one, so it can be installed once more.
 */
export class UpdateTrial {
  /** In this folder its files lie as those that serve do in the data directory. */
  readonly nextDir: string;
  private next: Update | undefined;
  private trial: Trial | undefined;
  private failedVersions: string[];
  private doubtfulVersion: string;
  /** By part, the installation that has worked last. */
  private readonly worked: Record<TrialPart, string>;

  constructor(private readonly dataDir: string) {
    this.nextDir = join(dataDir, 'runtime', 'next');
    const record = readJsonRecord(this.recordPath) ?? {};
    this.failedVersions = listOf(record.failedVersions).filter(isText);
    this.doubtfulVersion = textMember(record, 'doubtfulVersion');
    const worked = recordOf(record.worked);
    this.worked = { renderer: textMember(worked, 'renderer'), daemon: textMember(worked, 'daemon') };
    this.next = readUpdate(record.next);
    const update = readUpdate(record.trial);
    const trial = recordOf(record.trial);
    this.trial = update && {
      ...update,
      isInstalled: trial.isInstalled === true,
      used: partsOf(trial.used),
      proven: partsOf(trial.proven),
    };
  }

  get version(): string | undefined {
    return this.trial?.version;
  }

  /** Of the update that waits. */
  get nextVersion(): string | undefined {
    return this.next?.version;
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

  fits(build: BuildMeta): boolean {
    return !this.trial || isFor(this.trial, build);
  }

  /** Forgets the update that waits. To be called before another one comes into its folder. */
  clearNext(): void {
    if (this.next) {
      this.next = undefined;
      this.change(this.trial);
    }
    try {
      rmSync(this.nextDir, { recursive: true, force: true });
    } catch {
      // A leftover costs space; whatever comes next is written over it.
    }
  }

  /** All files of these parts lie in its folder. */
  keepNext(version: string, { appVersion, mainProcessHash }: BuildMeta, parts: TrialPart[]): void {
    this.next = { version, build: { appVersion, mainProcessHash }, parts };
    this.change(this.trial);
  }

  /** Puts the update that waits in the place of what serves, which stays when that fails. */
  install(build: BuildMeta): void {
    const { next } = this;
    if (next && next.parts.length > 0 && isFor(next, build)) this.putIntoPlace(next);
    this.clearNext();
  }

  private putIntoPlace(next: Update): void {
    const { version, parts } = next;
    const earlier = this.trial;
    // Files that an unproven update had replaced are still the last that worked.
    for (const part of parts) if (!earlier?.parts.includes(part)) this.keep(part, version);
    const stays = (part: TrialPart) => !parts.includes(part);
    const trial = {
      ...next,
      parts: [...(earlier?.parts.filter(stays) ?? []), ...parts],
      isInstalled: false,
      used: earlier?.used.filter(stays) ?? [],
      proven: earlier?.proven.filter(stays) ?? [],
    };
    try {
      this.next = undefined;
      this.change(trial);
      for (const { current, next: prepared } of parts.flatMap((part) => this.filesOf(part)))
        replaceByLinkSync(prepared, current);
      this.change({ ...trial, isInstalled: true });
    } catch (error) {
      this.giveUp('unused');
      throw error;
    }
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
    const { parts } = this.trial;
    const proven = [...this.trial.proven, part];
    const isOver = parts.every((each) => proven.includes(each));
    if (isOver) {
      // Not before: should another part fail, this one goes as well, and what comes back is no new installation.
      for (const each of parts) this.worked[each] = this.identify(each);
      this.doubtfulVersion = '';
    }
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
    // The update that waits may lack parts that only this version had brought.
    this.next = undefined;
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

  /** The files by which a part is found, each with the places of the next and of the former one. */
  private filesOf(part: TrialPart): { current: string; next: string; former: string }[] {
    const { dataDir, nextDir } = this;
    const bin = join(dataDir, 'bin');
    return part === 'renderer'
      ? [
          {
            current: resolveActiveRendererMetaPath(dataDir),
            next: resolveActiveRendererMetaPath(nextDir),
            former: join(resolveRuntimeRendererRoot(dataDir), 'former.json'),
          },
        ]
      : [
          {
            current: resolveInstalledDaemon(dataDir),
            next: resolveInstalledDaemon(nextDir),
            former: join(bin, `former.${DAEMON_FILE_NAME}`),
          },
          {
            current: resolveDaemonMetaPath(dataDir),
            next: resolveDaemonMetaPath(nextDir),
            former: join(bin, 'former.reraviziv.meta.json'),
          },
        ];
  }

  private keep(part: TrialPart, version: string): void {
    const files = this.filesOf(part);
    // The same version again would take the place of its own folder.
    const isOther =
      part === 'daemon' || readJsonRecord(resolveActiveRendererMetaPath(this.dataDir))?.version !== version;
    const isThere = isOther && files.every(({ current }) => existsSync(current));
    for (const { current, former } of files) {
      if (isThere) replaceByLinkSync(current, former);
      else rmSync(former, { force: true });
    }
  }

  private restore(part: TrialPart): void {
    for (const { current, former } of this.filesOf(part)) {
      if (existsSync(former)) replaceByLinkSync(former, current);
      else rmSync(current, { force: true });
    }
  }

  private forgetFormer(): void {
    for (const { former } of TRIAL_PARTS.flatMap((part) => this.filesOf(part)))
      rmSync(former, { force: true });
  }

  /** Writes the trial down. Without that all goes on working: the next start then judges the update again. */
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
    const { next, failedVersions, doubtfulVersion, worked } = this;
    atomicWriteJson(this.recordPath, { trial, next, failedVersions, doubtfulVersion, worked });
  }
}
