/*
 * Shows a title and a body by running one program: osascript, powershell.exe or, on any other
 * platform, notify-send. The promise resolves even when the program fails, with its code and error
 * text for the caller to look at, and rejects when the program can't be started.
 */
import type { NotificationRequest } from '../../app_port';
import { type ProgramResult, powerShellArguments, runProgram } from './system_program';

const MAC_SCRIPT = `function run([title, body]) {
  const application = Application.currentApplication();
  application.includeStandardAdditions = true;
  application.displayNotification(body, { withTitle: title });
}`;

/** Shown in the name of PowerShell, because Windows takes notifications only from installed applications. */
const WINDOWS_SCRIPT = `
$manager = [Windows.UI.Notifications.ToastNotificationManager, Windows.UI.Notifications, ContentType = WindowsRuntime];
$content = $manager::GetTemplateContent([Windows.UI.Notifications.ToastTemplateType]::ToastText02);
$texts = $content.GetElementsByTagName('text');
$texts.Item(0).AppendChild($content.CreateTextNode($env:NOTIFICATION_TITLE)) > $null;
$texts.Item(1).AppendChild($content.CreateTextNode($env:NOTIFICATION_BODY)) > $null;
$sender = '{1AC14E77-02E7-4E5D-B744-2EB1AE5198B7}\\WindowsPowerShell\\v1.0\\powershell.exe';
$manager::CreateToastNotifier($sender).Show([Windows.UI.Notifications.ToastNotification]::new($content))`;

/** Shows a notification of the system's. */
export function notifyWithSystem({ title, body }: NotificationRequest): Promise<ProgramResult> {
  if (process.platform === 'darwin')
    return runProgram('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, title, body]);
  if (process.platform === 'win32') {
    // The script reads both texts from the environment by name, so a quote or a $ in a title stays
    // text.
    const environment = { NOTIFICATION_TITLE: title, NOTIFICATION_BODY: body };
    return runProgram('powershell.exe', powerShellArguments(WINDOWS_SCRIPT), { environment });
  }
  // The two dashes end the options, so a title such as "-5 degrees" isn't taken for one.
  return runProgram('notify-send', ['--', title, body]);
}
