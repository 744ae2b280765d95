import { setTimeout as wait } from 'node:timers/promises';
import type { WindowPort } from '../../../platform/window_port';
import type { BuildMeta } from '../../call/install/build_meta';
import type { TrialEnd, TrialPart, UpdateTrial } from '../../call/install/update_trial';
import type { UnsavedWork } from '../window/unsaved_work';
import type { WindowBinding } from '../window/window_binding';

const LOOK_PAUSE_MS = 500;
/** A page whose scripts never come to an end hasn't loaded by then. */
const LONGEST_LOAD_MS = 30_000;
/** Most windows have drawn by then, and most daemons have answered. */
const LATE_MS = 15_000;
const NEVER = { renderer: Number.POSITIVE_INFINITY, daemon: Number.POSITIVE_INFINITY };

/** Tells what a page shows. A part of the interface that can't be fetched leaves a failure in its place. */
const LOOK = `{
  const page = document.getElementById('app');
  document.readyState !== 'complete' ? 'unfinished'
    : !page?.hasChildNodes() ? 'nothing'
    : document.querySelector('[data-screen-failure]') ? 'failure'
    // The browser's own, where the interface's styles are missing.
    : getComputedStyle(document.body).marginTop !== '0px' ? 'failure'
    : 'interface';
}`;

/**
 * So many looks in a row decide. The scripts of a page draw before it counts as loaded, so one that answers and is
 * empty stays so; a slow machine only answers late.
 */
const ENOUGH_LOOKS = {
  nothing: 8,
  failure: 10,
  unfinished: 30,
  // The page on show may still fail right behind the first picture.
  interface: 2,
};

type View = keyof typeof ENOUGH_LOOKS;

interface UpdateWatchOptions {
  trial: UpdateTrial;
  readBuild(): BuildMeta;
  unsavedWork: Pick<UnsavedWork, 'isAnswering' | 'mayReload'>;
  listWindows(): WindowBinding[];
  /** Whether the installed part serves, rather than the one that came with the application. */
  usesInstalled(part: TrialPart): boolean;
  /** Moves the windows onto the active interface. */
  reloadWindows(windows: readonly WindowPort[]): void;
  isDaemonRunning(): boolean;
  restartDaemon(): Promise<boolean>;
  /** The version before has taken its place, for good or until this one is installed again. */
  onGone(version: string, hasFailed: boolean): void;
}

/**
 * Sees to it that an update which doesn't start is left again: its interface has to draw a window and its daemon to
 * answer. All its parts go together, since they were made for each other.
 */
export class UpdateWatch {
  /** Those that have loaded the interface on trial. */
  private readonly windows = new Set<WindowPort>();
  private goBacks = 0;
  /** From then on it speaks against the update when the application ends before the part has worked. */
  private lateAt = { ...NEVER };
  private isOver = false;

  constructor(private readonly options: UpdateWatchOptions) {}

  /** Before the first window and the first daemon of this run: the last run may have ended in the middle. */
  start(): void {
    const { trial, readBuild, usesInstalled } = this.options;
    const build = readBuild();
    // Parts are for one build, and there may be another one now: that says nothing against them.
    if (!trial.isInstalled || !trial.fits(build)) trial.giveUp('unused');
    else if (trial.isSuspect('renderer') || trial.isSuspect('daemon')) this.goBack('doubtful');
    try {
      trial.install(build);
    } catch (error) {
      console.error('[app_update_service] The update that waited could not be installed:', error);
    }
    trial.adopt(build, usesInstalled);
  }

  /** When the application begins to end. Whoever logs off while a window still loads has seen nothing of the update. */
  end(): void {
    this.isOver = true;
    if (performance.now() < Math.min(this.lateAt.renderer, this.lateAt.daemon)) this.options.trial.postpone();
  }

  /** Before the address of the interface is read: files may have been lost since they were installed. */
  checkInterface(): void {
    const { trial, usesInstalled } = this.options;
    if (trial.isOpen('renderer') && !usesInstalled('renderer')) this.goBack('doubtful');
  }

  /** Loads the interface into a window and follows what comes of it. */
  followLoad(window: WindowPort, load: () => Promise<void>): Promise<void> {
    // Of a window that goes with the application nobody could judge.
    const isOnTrial = !this.isOver && this.options.trial.isOpen('renderer');
    const loading = load();
    if (isOnTrial) void this.judge(window, loading);
    return loading;
  }

  /** A new daemon that never answered gives way when it is to start again; the user may only have been impatient. */
  beforeDaemonStart(): void {
    if (this.options.trial.isSuspect('daemon')) this.goBack('doubtful');
  }

  onDaemonStarted(): void {
    const { trial } = this.options;
    if (this.isOver || !trial.isOpen('daemon')) return;
    trial.use('daemon');
    this.lateAt.daemon = performance.now() + LATE_MS;
  }

  onDaemonAnswered(): void {
    this.lateAt.daemon = Number.POSITIVE_INFINITY;
    // The new daemon may have been installed while the one before still runs, whose answer proves nothing.
    const { trial } = this.options;
    if (trial.isSuspect('daemon')) trial.prove('daemon');
  }

  /** A daemon that had started ended by itself, or fails whatever a window asks. */
  onDaemonLost(): void {
    if (!this.isOver && this.options.trial.isSuspect('daemon')) this.goBack('failed');
  }

  /** Answers whether another daemon than the one that didn't start serves now. */
  replaceFailedDaemon(end: TrialEnd): boolean {
    if (end === 'unused' || !this.options.trial.isOpen('daemon')) return false;
    this.goBack(end);
    return true;
  }

  private async judge(window: WindowPort, loading: Promise<void>): Promise<void> {
    const { trial, reloadWindows } = this.options;
    const { goBacks } = this;
    trial.use('renderer');
    this.lateAt.renderer = performance.now() + LATE_MS;
    await Promise.race([loading.catch(() => {}), wait(LONGEST_LOAD_MS, undefined, { ref: false })]);
    if (goBacks !== this.goBacks) {
      if (!this.isOver && !window.isDestroyed) reloadWindows([window]);
      return;
    }
    this.windows.add(window);
    const isOpen = () =>
      goBacks === this.goBacks && !this.isOver && !window.isDestroyed && trial.isOpen('renderer');
    let last: View | undefined;
    let looks = 0;
    while (isOpen()) {
      const view = await this.look(window);
      if (!isOpen()) return;
      if (view === 'nothing') this.lateAt.renderer = 0;
      else if (view === 'interface') this.lateAt.renderer = Number.POSITIVE_INFINITY;
      looks = view === last ? looks + 1 : 1;
      last = view;
      if (looks >= ENOUGH_LOOKS[view]) {
        if (view === 'interface') trial.prove('renderer');
        else this.goBack(view === 'unfinished' ? 'doubtful' : 'failed', window);
      }
      await wait(LOOK_PAUSE_MS, undefined, { ref: false });
    }
  }

  private async look(window: WindowPort): Promise<View> {
    const view = await Promise.race([
      window.page.runScript(LOOK).catch(() => 'nothing'),
      wait(LOOK_PAUSE_MS, undefined, { ref: false }),
    ]);
    if (view === 'nothing' || view === 'failure') return view;
    const binding = this.options.listWindows().find((each) => each.window === window);
    const isAnswering =
      view === 'interface' && binding && (await this.options.unsavedWork.isAnswering(binding));
    return isAnswering ? 'interface' : 'unfinished';
  }

  private goBack(end: TrialEnd, failedWindow?: WindowPort): void {
    const { trial, reloadWindows, isDaemonRunning, restartDaemon, onGone } = this.options;
    const { version } = trial;
    if (!version) return;
    const isDaemonOutdated = trial.isUsed('daemon') && isDaemonRunning();
    const hasFailed = trial.giveUp(end);
    this.goBacks += 1;
    this.lateAt = { ...NEVER };
    const reason = hasFailed ? 'did not start' : 'ended before it had started';
    console.error(`[app_update_service] Version ${version} ${reason}. The one before it is back.`);
    onGone(version, hasFailed);
    if (failedWindow) {
      failedWindow.page.stopScripts();
      reloadWindows([failedWindow]);
    }
    const others = [...this.windows].filter((window) => window !== failedWindow);
    this.windows.clear();
    void this.reloadOthers(others);
    if (isDaemonOutdated) void restartDaemon();
  }

  /** They may have been at work for a while. */
  private async reloadOthers(windows: readonly WindowPort[]): Promise<void> {
    const { listWindows, unsavedWork, reloadWindows } = this.options;
    const bindings = listWindows().filter(({ window }) => windows.includes(window));
    if (await unsavedWork.mayReload(bindings)) reloadWindows(bindings.map(({ window }) => window));
  }
}
