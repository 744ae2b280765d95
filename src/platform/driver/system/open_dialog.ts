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

function zenityArguments({ title, isFolder, isMultiple, filters }: Choice): string[] {
  return [
    '--file-selection',
    `--filename=${homedir()}/`,
    ...(title ? [`--title=${title}`] : []),
    ...(isFolder ? ['--directory'] : []),
    ...(isMultiple ? ['--multiple', '--separator=\n'] : []),
    ...(isFolder
      ? []
      : filters.map(({ name, extensions }) => `--file-filter=${name} | ${patternsOf(extensions)}`)),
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

/** What these programs' kits say to developers, whether anything failed or not. */
const KIT_WARNINGS = /^(?:\(\S+:\d+\): |\t).*\n?/gm;

/**
 * These answer 1 when the user cancels, and nothing when somebody ends them. The scripts for other systems end well
 * then, and with 1 when they fail.
 */
async function askProgram(name: string, parameters: string[]): Promise<ProgramResult> {
  const first = await runProgram(name, parameters);
  // Under a language that the system names but hasn't installed, they refuse every title that isn't English.
  const result = first.code > 1 ? await runProgram(name, parameters, { LC_ALL: 'C.UTF-8' }) : first;
  if (result.code === 1 || result.code < 0) return { code: 0, output: '', errors: '' };
  return { ...result, errors: result.errors.replace(KIT_WARNINGS, '') };
}

/** Nothing when the system has no program that asks for files. */
function ask(choice: Choice, platform: NodeJS.Platform): Promise<ProgramResult> | undefined {
  const text = JSON.stringify(choice);
  if (platform === 'darwin') return runProgram('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, text]);
  if (platform === 'win32')
    return runProgram('powershell.exe', powerShellArguments(WINDOWS_SCRIPT), { OPEN_DIALOG: text });
  if (hasProgram('zenity')) return askProgram('zenity', zenityArguments(choice));
  if (hasProgram('kdialog')) return askProgram('kdialog', kdialogArguments(choice));
  return undefined;
}

let isOpen = false;

/** Opens one at a time: while a dialog is there, whoever asks for another gets the answer of a cancelled one. */
export async function showSystemOpenDialog(
  ...request: Parameters<typeof openDialog>
): Promise<OpenDialogAnswer> {
  if (isOpen) return { canceled: true, filePaths: [] };
  isOpen = true;
  try {
    return await openDialog(...request);
  } finally {
    isOpen = false;
  }
}

/**
 * Lets the user choose files or a folder in the system's own dialog. The browser opens one for files where no program
 * does; for a folder it would ask whether to upload it.
 */
async function openDialog(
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
  const asking = ask(choice, platform);
  if (!asking) {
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
  const { code, output, errors } = await asking;
  if (code !== 0) throw new Error(errors.trim() || `The open dialog failed with code ${code}.`);
  const filePaths = output.split(/\r?\n/).filter((path) => path !== '');
  return { canceled: filePaths.length === 0, filePaths };
}
