import { statSync } from 'node:fs';
import { dirname, extname, isAbsolute } from 'node:path';
import { pathToFileURL } from 'node:url';
import { powerShellArguments, startProgram } from './system_program';

/** A program that is still running by then has taken the address: some stay as long as what they opened. */
const ACCEPTED_AFTER_MS = 3_000;

interface ProgramCall {
  name: string;
  parameters: string[];
  environment?: Record<string, string>;
}

/** Has PowerShell start something that is named by the target, which is no part of the script. */
const startProcess = (script: string, target: string): ProgramCall => ({
  name: 'powershell.exe',
  parameters: powerShellArguments(`Start-Process ${script}`),
  environment: { OPEN_TARGET: target },
});

/** Has Explorer show what lies at the path. A path holds no quotation marks on Windows. */
const startExplorer = (path: string, option = ''): ProgramCall =>
  startProcess(`-FilePath explorer.exe -ArgumentList ('${option}"' + $env:OPEN_TARGET + '"')`, path);

/** PowerShell takes a folder "build" for the program "build.bat" beside it, as it does with names without an ending. */
const isTakenForProgram = (target: string): boolean =>
  isAbsolute(target) &&
  (extname(target) === '' || Boolean(statSync(target, { throwIfNoEntry: false })?.isDirectory()));

/** How each system opens something with the application that it has for it. */
function openerOf(target: string, platform: NodeJS.Platform): ProgramCall {
  if (platform === 'darwin') return { name: 'open', parameters: [target] };
  if (platform !== 'win32') return { name: 'xdg-open', parameters: [target] };
  return isTakenForProgram(target)
    ? startExplorer(target)
    : startProcess('-FilePath $env:OPEN_TARGET', target);
}

/** How each system's file manager shows a file in its folder. */
function revealerOf(path: string, platform: NodeJS.Platform): ProgramCall {
  if (platform === 'darwin') return { name: 'open', parameters: ['-R', path] };
  if (platform === 'win32') return startExplorer(path, '/select,');
  const fileManager = ['--dest=org.freedesktop.FileManager1', '/org/freedesktop/FileManager1'];
  // A comma would part two addresses.
  const address = pathToFileURL(path).href.replaceAll(',', '%2C');
  return {
    name: 'dbus-send',
    parameters: [
      '--session',
      '--print-reply',
      ...fileManager,
      'org.freedesktop.FileManager1.ShowItems',
      `array:string:${address}`,
      'string:',
    ],
  };
}

async function run({ name, parameters, environment = {} }: ProgramCall): Promise<void> {
  const result = await startProgram(name, parameters, environment, ACCEPTED_AFTER_MS);
  if (result && result.code !== 0)
    throw new Error(result.errors.trim() || `The program ${name} failed with code ${result.code}.`);
}

const MAIL_FIELDS = new Set(['to', 'cc', 'bcc', 'subject', 'body']);

/** Without the files that some mail programs attach when an address says so, and whatever else they may take from it. */
function withPlainMail(address: string): string {
  if (!/^mailto:/i.test(address)) return address;
  const { pathname, search } = new URL(address);
  const fields = search.slice(1).split('&');
  const plain = fields.filter((field) => MAIL_FIELDS.has((field.split('=')[0] ?? '').toLowerCase()));
  return `mailto:${pathname}${plain.length > 0 ? '?' : ''}${plain.join('&')}`;
}

/** Opens an address, a file or a folder. */
export async function openWithSystem(target: string, platform = process.platform): Promise<void> {
  await run(openerOf(withPlainMail(target), platform));
}

/** Opens an address in the user's own windows of a browser, on a Mac where another instance of it runs. */
export function openInBrowser(url: string, browserPath: string): Promise<void> {
  const application = browserPath.replace(/(\.app)\/.*/s, '$1');
  return run({ name: 'open', parameters: ['-n', '-a', application, '--args', url] });
}

/** Shows a file in its folder, or at least the folder. */
export async function revealWithSystem(path: string): Promise<void> {
  await run(revealerOf(path, process.platform)).catch(() => openWithSystem(dirname(path)));
}
