export interface BrowserSettings {
  browserPath: string;
  profilePath: string;
  applicationName: string;
  /** Without a display: nothing is drawn on a screen, everything else behaves the same. */
  isWindowless: boolean;
  extraArguments: string[];
}

const DISABLED_FEATURES = [
  'AutofillServerCommunication',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
];

function isRoot(): boolean {
  return process.getuid?.() === 0;
}

/** What every start of the browser gets, also one that only hands over to the running browser. */
export function sharedArguments(settings: BrowserSettings): string[] {
  return [
    `--user-data-dir=${settings.profilePath}`,
    // The browser refuses to run as root with its sandbox, and would warn about that above every page.
    ...(isRoot() ? ['--no-sandbox', '--test-type'] : []),
  ];
}

export function browserArguments(settings: BrowserSettings): string[] {
  return [
    ...sharedArguments(settings),
    '--remote-debugging-pipe',
    // The browser opens windows when it is told to, and so it also stays when the last one closes.
    '--no-startup-window',
    `--class=${settings.applicationName}`,
    // The interface's pages are files, and module scripts load from files only with this.
    '--allow-file-access-from-files',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-client-side-phishing-detection',
    '--disable-component-extensions-with-background-pages',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-extensions',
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
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    ...(settings.isWindowless
      ? ['--headless=new', '--screen-info={1920x1080}', '--password-store=basic']
      : []),
    ...settings.extraArguments,
  ];
}
