import { homedir } from 'node:os';
import { Failure, hostFailures } from '../../../shared/api/failure';
import type { OpenDialogAnswer, OpenDialogRequest } from '../../desktop_port';
import type { FileFieldOptions } from '../page/file_field';
import { hasProgram, type ProgramResult, powerShellArguments, runProgram } from './system_program';

interface Choice {
  title: string;
  isFolder: boolean;
  isMultiple: boolean;
  filters: { name: string; extensions: string[] }[];
}

/** Runs for macOS; its one argument is the choice as JSON. */
const MAC_SCRIPT = `function run([text]) {
  const choice = JSON.parse(text);
  const application = Application.currentApplication();
  application.includeStandardAdditions = true;
  application.activate();
  const options = { multipleSelectionsAllowed: choice.isMultiple };
  if (choice.title) options.withPrompt = choice.title;
  const types = choice.filters.flatMap(({ extensions }) => extensions);
  if (!choice.isFolder && types.length > 0 && !types.includes('*')) options.ofType = types;
  try {
    const chosen = choice.isFolder ? application.chooseFolder(options) : application.chooseFile(options);
    return [].concat(chosen).map(String).join('\\n');
  } catch (error) {
    if (error.errorNumber === -128) return '';
    throw error;
  }
}`;

/** Runs for Windows; the choice comes as JSON in the environment. */
const WINDOWS_SCRIPT = `
Add-Type -AssemblyName System.Windows.Forms;
[Console]::OutputEncoding = [Text.Encoding]::UTF8;
$choice = $env:OPEN_DIALOG | ConvertFrom-Json;
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true };
if ($choice.isFolder) {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog -Property @{ Description = $choice.title };
  if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.SelectedPath }
} else {
  $dialog = New-Object System.Windows.Forms.OpenFileDialog;
  $dialog.Title = $choice.title;
  $dialog.Multiselect = $choice.isMultiple;
  $dialog.Filter = ($choice.filters | ForEach-Object {
    $_.name.Replace('|', ' ') + '|' + (($_.extensions | ForEach-Object { '*.' + $_ }) -join ';')
  }) -join '|';
  if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileNames }
}`;

function patternsOf(extensions: string[]): string {
  return extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)).join(' ');
}

/** Cameras and scanners write capitals, which this program takes for other letters. */
const inAnyCase = (patterns: string): string =>
  patterns.replace(/[a-z]/g, (letter) => `[${letter}${letter.toUpperCase()}]`);

function zenityArguments({ title, isFolder, isMultiple, filters }: Choice): string[] {
  return [
    '--file-selection',
    `--filename=${homedir()}/`,
    ...(title ? [`--title=${title}`] : []),
    ...(isFolder ? ['--directory'] : []),
    ...(isMultiple ? ['--multiple', '--separator=\n'] : []),
    ...(isFolder
      ? []
      : filters.map(
          ({ name, extensions }) => `--file-filter=${name} | ${inAnyCase(patternsOf(extensions))}`,
        )),
  ];
}

function kdialogArguments({ title, isFolder, isMultiple, filters }: Choice): string[] {
  const titleArguments = title ? ['--title', title] : [];
  if (isFolder) return [...titleArguments, '--getexistingdirectory', homedir()];
  const filter = filters.map(({ name, extensions }) => `${name} (${patternsOf(extensions)})`).join('\n');
  return [
    ...titleArguments,
    ...(isMultiple ? ['--multiple', '--separate-output'] : []),
    '--getopenfilename',
    homedir(),
    ...(filter ? [filter] : []),
  ];
}

/** Lines that these programs' kits print for developers, whether anything failed or not. */
const KIT_WARNINGS = /^(?:\(\S+:\d+\): |\t).*\n?/gm;

let openDialog = new AbortController();

/**
 * The user may have forgotten a dialog behind a window, and asks anew. The next one takes its place, since nothing can
 * bring it forward; the end of the application takes it along.
 */
async function runDialog(run: (signal: AbortSignal) => Promise<ProgramResult>): Promise<ProgramResult> {
  openDialog.abort();
  const dialog = new AbortController();
  openDialog = dialog;
  const end = () => dialog.abort();
  process.once('exit', end);
  try {
    return await run(dialog.signal);
  } finally {
    process.off('exit', end);
  }
}

/** These answer 1 when the user cancels. The scripts for other systems end well then, and with 1 when they fail. */
async function askProgram(name: string, parameters: string[], signal: AbortSignal): Promise<ProgramResult> {
  const first = await runProgram(name, parameters, { signal });
  // Under a language that the system names but hasn't installed, they refuse every title that isn't English.
  const isRefused = first.code > 1 && !signal.aborted;
  const environment = { LC_ALL: 'C.UTF-8' };
  const result = isRefused ? await runProgram(name, parameters, { environment, signal }) : first;
  if (result.code === 1) return { code: 0, output: '', errors: '' };
  return { ...result, errors: result.errors.replace(KIT_WARNINGS, '') };
}

/** Nothing when the system has no program that may ask for files. */
async function ask(choice: Choice, platform: NodeJS.Platform): Promise<ProgramResult | undefined> {
  const text = JSON.stringify(choice);
  if (platform === 'darwin')
    return runDialog((signal) =>
      runProgram('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, text], { signal }),
    );
  if (platform === 'win32') {
    const environment = { OPEN_DIALOG: text };
    const asking = runDialog((signal) =>
      runProgram('powershell.exe', powerShellArguments(WINDOWS_SCRIPT), { environment, signal }),
    );
    if (choice.isFolder) return asking;
    // Some administrators let PowerShell open no windows, or keep it from running.
    const result = await asking.catch(() => undefined);
    return result && result.code <= 0 ? result : undefined;
  }
  if (hasProgram('zenity'))
    return runDialog((signal) => askProgram('zenity', zenityArguments(choice), signal));
  if (hasProgram('kdialog'))
    return runDialog((signal) => askProgram('kdialog', kdialogArguments(choice), signal));
  return undefined;
}

/**
 * Lets the user choose files or a folder in the system's own dialog. The browser opens one for files where no program
 * does; for a folder it would ask whether to upload it.
 */
export async function showSystemOpenDialog(
  request: OpenDialogRequest,
  chooseInBrowser: (options: FileFieldOptions) => Promise<string[]>,
  platform = process.platform,
): Promise<OpenDialogAnswer> {
  const choice = {
    title: request.title ?? '',
    isFolder: request.properties.includes('openDirectory') && !request.properties.includes('openFile'),
    isMultiple: request.properties.includes('multiSelections'),
    filters: request.filters ?? [],
  };
  const result = await ask(choice, platform);
  if (!result) {
    if (choice.isFolder)
      throw new Failure('Choosing a folder needs the program "zenity" or "kdialog".', {
        code: hostFailures.noFolderDialog,
      });
    const extensions = choice.filters.flatMap((filter) => filter.extensions);
    const filePaths = await chooseInBrowser({
      isMultiple: choice.isMultiple,
      extensions: extensions.includes('*') ? [] : extensions,
    });
    return { canceled: filePaths.length === 0, filePaths };
  }
  const { code, output, errors } = result;
  // Somebody has ended it.
  if (code < 0) return { canceled: true, filePaths: [] };
  if (code !== 0) throw new Error(errors.trim() || `The open dialog failed with code ${code}.`);
  const filePaths = output.split(/\r?\n/).filter((path) => path !== '');
  return { canceled: filePaths.length === 0, filePaths };
}
