// Finds a browser of the Chromium family: the setting, then PATH, then the usual places of each system.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
];

function usualPlaces(environment, platform) {
  if (platform === 'darwin') {
    return ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser'].flatMap((name) =>
      ['/Applications', join(environment.HOME ?? '', 'Applications')].map((folder) =>
        join(folder, `${name}.app/Contents/MacOS/${name}`),
      ),
    );
  }
  if (platform === 'win32') {
    return [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA]
      .filter(Boolean)
      .flatMap((folder) => [
        join(folder, 'Google/Chrome/Application/chrome.exe'),
        join(folder, 'Chromium/Application/chrome.exe'),
        join(folder, 'Microsoft/Edge/Application/msedge.exe'),
      ]);
  }
  return ['/usr/bin', '/usr/local/bin', '/snap/bin', '/opt/google/chrome'].flatMap((folder) =>
    [...names, 'chrome'].map((name) => join(folder, name)),
  );
}

function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** The application that opens links on a Mac. */
function readMacDefault() {
  const script = `ObjC.import('AppKit');
    const link = $.NSURL.URLWithString('https://localhost/');
    $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL(link).path.js`;
  const { stdout } = spawnSync('osascript', ['-l', 'JavaScript', '-e', script], { encoding: 'utf8' });
  return stdout?.trim();
}

/**
 * A Mac hands links to any instance of the user's browser, also to one that shows the application's windows: another
 * browser is better for these, if there is one.
 */
function avoidDefault(browsers, readDefault) {
  const application = browsers.length > 1 && readDefault();
  return (
    browsers.find((path) => !application || !path.startsWith(join(application, 'Contents'))) ?? browsers[0]
  );
}

/** @returns {string | undefined} the browser's path; a setting that names no program is an error, not a reason to guess */
export function findBrowser(
  environment = process.env,
  platform = process.platform,
  readDefault = readMacDefault,
) {
  const setting = environment.TESSARIN_BROWSER_PATH?.trim();
  if (setting) {
    if (!isExecutable(setting)) throw new Error(`TESSARIN_BROWSER_PATH names no program: ${setting}`);
    return setting;
  }
  const onPath = (environment.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap((folder) => names.map((name) => join(folder, platform === 'win32' ? `${name}.exe` : name)));
  const places = [...onPath, ...usualPlaces(environment, platform)];
  return platform === 'darwin'
    ? avoidDefault(places.filter(isExecutable), readDefault)
    : places.find(isExecutable);
}
