/*
 * Hands out one view session per partition and one picture per window, creating each on first
 * request and reusing it afterwards. Sessions get callbacks into this object rather than copies,
 * so they reach the same pictures, the current log-in rule and the shared set of protected ports.
 * Opening a picture and sending input go straight to the window's picture, without passing through
 * a session.
 */
import { join } from 'node:path';
import type { CDPSession } from 'puppeteer-core';
import type { BrowserViewDisplay, BrowserViewInput } from '../../../shared/api/browser_view';
import type {
  FileChoice,
  LoginChallenge,
  LoginCredentials,
  ViewSessionPort,
  ViewsPort,
} from '../../view_port';
import type { WindowPort } from '../../window_port';
import type { ViewBrowserSettings } from '../browser/browser_arguments';
import type { HiddenPage } from '../browser/hidden_page';
import type { ByteServer } from '../page/byte_server';
import { keysOfInput } from '../window/menu_keys';
import { DriverViewSession } from './driver_view_session';
import { WindowPicture } from './window_picture';

interface DriverViewsOptions {
  /** The settings of every browser for views; each has its profile in a folder of its own below the one named here. */
  getSettings(): Promise<Omit<ViewBrowserSettings, 'protectedPorts'>>;
  byteServer: ByteServer;
  hiddenPage: HiddenPage;
  /** Answers whether the keys belong to the window's menu, whose item then has run. */
  runMenuKeys(keys: string, window: WindowPort): boolean;
  chooseFiles(kind: FileChoice): Promise<string[]>;
  getDownloadsFolder(): string;
  onSaved(path: string): void;
  /** macOS has brought this to the browser behind the views. */
  takeSystemRequest(url: string, browserPath: string): void;
}

/** The origin that the browser names for the requests of a window's page. */
const originOf = (url: string) => (url.startsWith('file:') ? 'file://' : new URL(url).origin);

export class DriverViews implements ViewsPort {
  private readonly sessions = new Map<string, DriverViewSession>();
  private readonly pictures = new WeakMap<WindowPort, WindowPicture>();
  /**
   * Every session holds this same set, so a port added later is there for sessions old and new.
   */
  private readonly protectedPorts = new Set<number>();
  private loginRule: (challenge: LoginChallenge) => LoginCredentials | undefined = () => undefined;

  constructor(private readonly options: DriverViewsOptions) {}

  fromPartition(partition: string): ViewSessionPort {
    const { options } = this;
    const session =
      this.sessions.get(partition) ??
      new DriverViewSession(partition, {
        ...options,
        // Must come after the spread: it replaces the general getter with one that adds this
        // partition's folder and the ports.
        getSettings: () => this.getSettings(partition),
        getPicture: (window) => this.getPicture(window),
        protectedPorts: this.protectedPorts,
        // Looks the rule up at each challenge, so that setLoginRule also reaches sessions that
        // exist already.
        answerLogin: (challenge) => this.loginRule(challenge),
      });
    this.sessions.set(partition, session);
    return session;
  }

  setLoginRule(rule: (challenge: LoginChallenge) => LoginCredentials | undefined): void {
    this.loginRule = rule;
  }

  protectPort(port: number): void {
    this.protectedPorts.add(port);
    // The port has to be in the set before the sessions are told.
    for (const session of this.sessions.values()) session.protectPorts();
  }

  listDownloads(): string[] {
    return [...this.sessions.values()].flatMap((session) => session.listDownloads());
  }

  openPicture(window: WindowPort, display: BrowserViewDisplay): Promise<string> {
    return this.getPicture(window).open(originOf(window.page.url), display);
  }

  sendInput(window: WindowPort, input: BrowserViewInput): void {
    // Asking also runs the menu item, so it happens only on key down. The matching key up still
    // goes to the picture.
    const isMenuKey =
      input.kind === 'key' && input.action === 'down' && this.options.runMenuKeys(keysOfInput(input), window);
    if (!isMenuKey) this.getPicture(window).takeInput(input);
  }

  /** The browsers that run now. */
  async getRoots(): Promise<CDPSession[]> {
    // A session without a browser, or whose browser failed to start, yields undefined and drops
    // out below.
    const roots = [...this.sessions.values()].map(({ root }) => root?.catch(() => undefined));
    return (await Promise.all(roots)).filter((root) => root !== undefined);
  }

  async close(): Promise<void> {
    await Promise.all([...this.sessions.values()].map((session) => session.close()));
  }

  private async getSettings(partition: string): Promise<ViewBrowserSettings> {
    const settings = await this.options.getSettings();
    // Leaves no separators or dots, so the folder stays below the profile path: "persist:mail/1"
    // becomes "mail_1".
    const name = partition.replace(/^persist:/, '').replace(/[^\w-]/g, '_');
    return {
      ...settings,
      profilePath: join(settings.profilePath, name),
      protectedPorts: [...this.protectedPorts],
    };
  }

  private getPicture(window: WindowPort): WindowPicture {
    const known = this.pictures.get(window);
    if (known) return known;
    const picture = new WindowPicture(this.options.byteServer);
    this.pictures.set(window, picture);
    // Subscribed once per window, since later calls return the known picture above.
    window.closed.subscribe(() => picture.end());
    return picture;
  }
}
