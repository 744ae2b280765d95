import { spawn } from 'node:child_process';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type {
  AppPathName,
  AppPort,
  DockPort,
  MenuItem,
  NotificationRequest,
  StringSealer,
} from '../app_port';
import { type CancellableEvent, Emitter, PreventableEvent } from '../signal';

export interface DriverAppOptions {
  version: string;
  isPackaged: boolean;
  applicationPath: string;
  resourcesPath: string;
  sealer: StringSealer;
}

function applicationDataPath(environment: NodeJS.ProcessEnv = process.env): string {
  const home = homedir();
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support');
  if (process.platform === 'win32') return environment.APPDATA || join(home, 'AppData', 'Roaming');
  return environment.XDG_CONFIG_HOME || join(home, '.config');
}

export class DriverApp implements AppPort {
  readonly version: string;
  runtimeVersion = '';
  readonly isPackaged: boolean;
  readonly applicationPath: string;
  readonly resourcesPath: string;
  isReady = false;
  readonly dock: DockPort | undefined = undefined;
  readonly sealer: StringSealer;
  readonly ready = new Emitter<[]>();
  readonly secondInstance = new Emitter<[]>();
  readonly activate = new Emitter<[]>();
  readonly allWindowsClosed = new Emitter<[]>();
  readonly quitRequested = new Emitter<[CancellableEvent]>();
  private name = '';
  private readonly paths = new Map<AppPathName, string>();

  constructor(options: DriverAppOptions) {
    this.version = options.version;
    this.isPackaged = options.isPackaged;
    this.applicationPath = options.applicationPath;
    this.resourcesPath = options.resourcesPath;
    this.sealer = options.sealer;
  }

  getName(): string {
    return this.name;
  }

  setName(name: string): void {
    this.name = name;
  }

  getPath(name: AppPathName): string {
    const set = this.paths.get(name);
    if (set !== undefined) return set;
    switch (name) {
      case 'applicationData':
        return applicationDataPath();
      case 'userData':
        return join(this.getPath('applicationData'), this.name);
      case 'sessionData':
        return this.getPath('userData');
      case 'temp':
        return tmpdir();
      case 'home':
        return homedir();
    }
  }

  setPath(name: AppPathName, path: string): void {
    this.paths.set(name, path);
  }

  requestSingleInstanceLock(): boolean {
    return true;
  }

  quit(): void {
    const event = new PreventableEvent();
    this.quitRequested.emit(event);
    if (!event.isPrevented) this.exit(0);
  }

  exit(code: number): void {
    process.exit(code);
  }

  relaunch(): void {
    process.once('exit', () => {
      const [program, ...rest] = process.argv;
      if (program) spawn(program, rest, { detached: true, stdio: 'ignore' }).unref();
    });
  }

  focus(): void {}

  setMenu(_menu: MenuItem[]): void {}

  notify(_request: NotificationRequest): void {}

  becomeReady(runtimeVersion: string): void {
    this.runtimeVersion = runtimeVersion;
    this.isReady = true;
    this.ready.emit();
  }
}
