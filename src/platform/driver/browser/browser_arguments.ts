import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

export interface BrowserSettings {
  browserPath: string;
  profilePath: string;
  applicationName: string;
  /** Without a display: nothing is drawn on a screen, everything else behaves the same. */
  isWindowless: boolean;
  extraArguments: string[];
  /** Answers the source of the page with which the next window begins. */
  buildStartPage(): string;
  firstWindowSize?: { width: number; height: number };
}

const DISABLED_FEATURES = [
  'AutofillServerCommunication',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  // This one asks the browser's maker for the time.
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'Translate',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
];

/**
 * For these the browser opens a window of its own, which nobody sees, and its page may take no input until that is closed.
 * A page that doesn't find them offers another way.
 */
const WINDOWED_FEATURES = [
  'DocumentPictureInPictureAPI',
  'EyeDropperAPI',
  'FedCm',
  'FileSystemAccessLocal',
  'GetDisplayMedia',
  'Serial',
  'WebAuth',
  'WebHID',
  'WebIdentityDigitalCredentials',
  'WebUSB',
];

/** Nobody listens there, and no browser asks. */
const NOWHERE = 'http://127.0.0.1:9/';

function isRoot(): boolean {
  return process.getuid?.() === 0;
}

/** The arguments of every start of the browser, also of one that only hands over to the running browser. */
export function sharedArguments(settings: BrowserSettings): string[] {
  return [
    `--user-data-dir=${settings.profilePath}`,
    // Else it would warn above its pages of some of its arguments.
    '--test-type',
    // The browser refuses to run as root with its sandbox.
    ...(isRoot() ? ['--no-sandbox'] : []),
    // From an administrator's terminal it would start anew with fewer rights, and without its pipe to the host.
    ...(process.platform === 'win32' ? ['--do-not-de-elevate'] : []),
  ];
}

/**
 * Some Linux systems keep a browser's languages in a package of their own; without it pages would hear of English alone.
 * The profile remembers what it was told last, so it is told at every start.
 */
export function languageArguments(
  { LANGUAGE, LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
): string[] {
  if (platform !== 'linux') return [];
  const [, language = 'en', country] =
    /^([a-z]{2,3})(?:_([A-Z]{2}))?(?![a-z])/.exec(LANGUAGE || LC_ALL || LC_MESSAGES || LANG || '') ?? [];
  const preferred = country ?? { en: 'US', zh: 'CN' }[language];
  const languages = new Set([...(preferred ? [`${language}-${preferred}`] : []), language, 'en']);
  return [`--accept-lang=${[...languages].join()}`];
}

/** The arguments of every browser that the host drives. */
const drivenArguments = (disabledFeatures: string[]): string[] => [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  // The browser asks its maker for some updates and for accounts all the same, through the user's proxy too.
  `--component-updater=url-source=${NOWHERE}`,
  `--gaia-url=${NOWHERE}`,
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  '--no-pings',
  '--no-service-autorun',
  // A hidden or covered window goes on with its work.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  `--disable-features=${[...DISABLED_FEATURES, ...disabledFeatures].join(',')}`,
  ...languageArguments(process.env, process.platform),
];

const HEADLESS_ARGUMENTS = ['--headless=new', '--screen-info={1920x1080}'];

/** The page with which every window begins. The window system also names the window after it. */
export const startPathOf = ({ profilePath, applicationName }: BrowserSettings): string =>
  join(profilePath, `${applicationName}.html`);

/** By which Wayland knows the windows: the browser makes it of the start page's address and its own profile's name. */
export const windowIdOf = (settings: BrowserSettings): string =>
  `chrome-_${pathToFileURL(startPathOf(settings)).pathname.replace(/[/:*]/g, '_')}-Default`;

/** Opens a window without controls: at the browser's start, or by another start that hands over to it and ends. */
export const windowArgument = (settings: BrowserSettings): string =>
  `--app=${pathToFileURL(startPathOf(settings)).href}`;

export function browserArguments(settings: BrowserSettings): string[] {
  const { firstWindowSize } = settings;
  return [
    ...sharedArguments(settings),
    ...drivenArguments([]),
    `--class=${settings.applicationName}`,
    // The interface's pages are files, and module scripts load from files only with this.
    '--allow-file-access-from-files',
    // Date fields follow the language of the interface, and frames can be forbidden to take the focus.
    '--enable-features=LangAttributeAwareFormControlUI,BlockingFocusWithoutUserActivation',
    '--disable-extensions',
    ...(settings.isWindowless ? HEADLESS_ARGUMENTS : []),
    // The interface logs in nowhere. Windows would stay white until the user had answered for a keyring.
    '--password-store=basic',
    windowArgument(settings),
    ...(firstWindowSize ? [`--window-size=${firstWindowSize.width},${firstWindowSize.height}`] : []),
    ...settings.extraArguments,
  ];
}

export interface ViewBrowserSettings extends BrowserSettings {
  /** The browser's name for itself when it has windows. */
  userAgent: string;
  /** A proxy's address, and what goes past it. */
  proxy?: { server: string; bypass: string };
  /** Ports of the own computer that no page may reach. */
  protectedPorts: number[];
}

/** For a browser that shows pages of the web, whose picture goes into the windows of another one. */
export function viewBrowserArguments(settings: ViewBrowserSettings): string[] {
  const { proxy, protectedPorts, userAgent } = settings;
  return [
    ...sharedArguments(settings),
    // Every window would bring two pages for an address bar that nobody sees.
    ...drivenArguments(['BackForwardCache']),
    ...HEADLESS_ARGUMENTS,
    '--no-startup-window',
    ...(settings.isWindowless ? ['--password-store=basic'] : []),
    `--user-agent=${userAgent}`,
    // A page that tries again by itself would take back, each time, that it has failed.
    '--disable-auto-reload',
    `--disable-blink-features=${WINDOWED_FEATURES.join(',')}`,
    // A PDF would end with it.
    '--disable-print-preview',
    '--enable-unsafe-extension-debugging',
    // Without devices of its own it would tell pages that there is no mouse, whose events are all that they get. A film
    // in a window of its own would be gone.
    '--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4,pictureInPictureEnabled=false',
    ...(proxy
      ? [
          `--proxy-server=${proxy.server}`,
          `--proxy-bypass-list=${proxy.bypass}`,
          // Pages that connect to others would do so past the proxy, and tell them the user's own address.
          '--webrtc-ip-handling-policy=disable_non_proxied_udp',
        ]
      : []),
    // Under any name, so that no name of a stranger's leads there either.
    ...(protectedPorts.length > 0
      ? [`--host-resolver-rules=${protectedPorts.map((port) => `MAP *:${port} ~NOTFOUND`).join(',')}`]
      : []),
    ...settings.extraArguments,
  ];
}
