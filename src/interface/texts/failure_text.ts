/*
 * Turns whatever was thrown or reported into one sentence for the user, in the current language.
 * `describeFailure` gathers the details and asks `findText` for a text by code, connection or
 * status; failing that, it searches the wording for a system error on writing. After that come the
 * failure's own explanation and then its message. The lookup tables hold keys of the texts, not
 * sentences, so the language is chosen at the very end.
 */
import {
  codeOfSentence,
  daemonFailures,
  type FailureDetails,
  failureDetails,
  hostFailures,
  isConnectionCode,
  messageOf,
} from '../../shared/api/failure';
import { createScreenTexts } from './screen_texts';

const { getTexts } = createScreenTexts({
  'zh-CN': {
    unknown: '发生未知错误。',
    noConnection: '连接已断开，请稍后重试。',
    noAnswer: '没有及时收到回答，请稍后重试。',
    noFolderDialog: '系统没有可选择文件夹的程序。请安装 zenity 或 kdialog，或在可以输入的地方直接输入路径。',
    notAvailable: '此版本暂不支持该功能。',
    signedOut: '需要先登录。',
    forbidden: '没有权限执行此操作。',
    gone: '内容已不存在。',
    changed: '内容已被修改，请刷新后重试。',
    tooLarge: '内容过大。',
    busy: '请求过多，请稍后重试。',
    broken: '服务出错，请稍后重试。',
    diskFull: '磁盘空间不足，无法保存。请释放空间后重试。',
    notWritable: '没有写入权限，无法保存。',
    nameTooLong: '名称过长，请缩短后重试。',
    turnRunning: '上一个任务仍在执行，请稍候或停止后重试。',
    turnOver: '该回合已经结束，请重新发送。',
    groupDisabled: '本项目组已停用：请先在「基本设置」中启用后再执行该操作。',
    agentTaken: '该智能体已在本空间项目组任职，不能重复加入本组。',
    folderNotThere: '共享目录必须是本机真实存在的目录，本次未生效。',
    folderNotAbsolute: '共享目录必须是绝对路径，本次未生效。',
    folderMissing: '共享目录不能为空，本次未生效。',
    folderUnavailable: '共享目录当前无法使用，本次未生效。',
  },
  'en-US': {
    unknown: 'Unexpected error.',
    noConnection: 'The connection is lost. Please try again in a moment.',
    noAnswer: 'There was no answer in time. Please try again.',
    noFolderDialog:
      'This system has no program for choosing a folder. Install zenity or kdialog, or type the path where you can.',
    notAvailable: 'This isn’t available in this version yet.',
    signedOut: 'You need to sign in first.',
    forbidden: 'You may not do this.',
    gone: 'This doesn’t exist any more.',
    changed: 'This has been changed meanwhile. Refresh and try again.',
    tooLarge: 'This is too large.',
    busy: 'Too many requests. Please try again in a moment.',
    broken: 'The service failed. Please try again.',
    diskFull: 'The disk is full, so nothing was saved. Free some space and try again.',
    notWritable: 'Nothing was saved, because the folder can’t be written to.',
    nameTooLong: 'The name is too long. Please use a shorter one.',
    turnRunning: 'The previous task is still running. Wait for it, or stop it and try again.',
    turnOver: 'That turn is over. Please send the message again.',
    groupDisabled: 'This project group is off. Turn it on under “General” first.',
    agentTaken: 'This agent already serves in a project group of this space.',
    folderNotThere: 'The shared folder must exist on this computer. Nothing was changed.',
    folderNotAbsolute: 'The shared folder needs its full path. Nothing was changed.',
    folderMissing: 'The shared folder can’t be empty. Nothing was changed.',
    folderUnavailable: 'The shared folder can’t be used at the moment. Nothing was changed.',
  },
});

/**
 * Ties the tables to the texts: a key that has no text fails the type check.
 */
type FailureText = keyof ReturnType<typeof getTexts>;

/**
 * Codes whose text is preferred even to an explanation that came with the failure.
 */
const TEXT_OF_CODE: Readonly<Record<string, FailureText>> = {
  IPC_READ_TIMEOUT: 'noAnswer',
  [hostFailures.timedOut]: 'noAnswer',
  [hostFailures.noFolderDialog]: 'noFolderDialog',
  [hostFailures.missingFeature]: 'notAvailable',
  [hostFailures.noRelayExtension]: 'notAvailable',
  [daemonFailures.sessionBusy]: 'turnRunning',
  [daemonFailures.noActiveTurn]: 'turnOver',
  [daemonFailures.groupDisabled]: 'groupDisabled',
  [daemonFailures.agentTaken]: 'agentTaken',
  [daemonFailures.folderNotThere]: 'folderNotThere',
  [daemonFailures.folderNotAbsolute]: 'folderNotAbsolute',
  [daemonFailures.folderMissing]: 'folderMissing',
  [daemonFailures.folderUnavailable]: 'folderUnavailable',
};

/** The texts for refusals that have no word of their own, by status. */
const TEXT_OF_STATUS: Readonly<Record<number, FailureText>> = {
  401: 'signedOut',
  403: 'forbidden',
  404: 'gone',
  409: 'changed',
  413: 'tooLarge',
  429: 'busy',
};

/** How the system tells, in whatever the daemon or the host makes of it, that a file could not be written. */
const TEXT_OF_MESSAGE: readonly [message: RegExp, text: FailureText][] = [
  [/\bENOSPC\b/, 'diskFull'],
  [/\bENAMETOOLONG\b/, 'nameTooLong'],
  [/\bEROFS\b|\bE(?:ACCES|PERM)\b.*, (?:mkdir|rename|copyfile)\b/, 'notWritable'],
];

function findText(details: FailureDetails, told: string): FailureText | undefined {
  const { status, explanation } = details;
  // A code recognised in the wording itself goes before the one in the details.
  const code = codeOfSentence(told) ?? details.code;
  const known = code === undefined ? undefined : TEXT_OF_CODE[code];
  if (known) return known;
  // Must stand after the known codes and before the status: an explanation says more than a
  // general “changed” for 409. Returning undefined leaves it to the caller to show it.
  if (explanation?.trim()) return undefined;
  if (isConnectionCode(code)) return 'noConnection';
  if (status === undefined) return undefined;
  // 404 is found in the table; 503 is not, but counts as `broken`; 418 has no text and gives
  // undefined.
  return TEXT_OF_STATUS[status] ?? (status >= 500 ? 'broken' : undefined);
}

/** That a file could not be written, wherever in a text the system says so; nothing for any other text. */
export function describeWriteFailure(told: string): string | undefined {
  // The first pattern that matches decides. “EACCES: permission denied, mkdir '/a/b'” gives
  // `notWritable`, while the same error on `open` gives nothing, since permission errors count
  // only with mkdir, rename or copyfile.
  const text = TEXT_OF_MESSAGE.find(([message]) => message.test(told))?.[1];
  return text && getTexts()[text];
}

/**
 * A function, not a constant, so that the language is read at each call.
 */
export const unknownFailure = (): string => getTexts().unknown;

/** The text that tells the user of a failure; empty when it can't be told. */
export function describeFailure(failure: unknown): string {
  const details = failureDetails(failure);
  // The explanation is searched in preference to the message. Other values become strings just for
  // this search: 42 is looked up as “42” but not shown.
  const told = details.explanation ?? (failure instanceof Error ? failure.message : String(failure));
  const text = findText(details, told);
  // The wording is searched for write errors only if `findText` has no answer, which includes each
  // failure with an explanation but no known code.
  const known = text ? getTexts()[text] : describeWriteFailure(told);
  if (known) return known;
  if (details.explanation?.trim()) return details.explanation;
  // Limits the last resort to strings and errors; any other value, and a blank message, ends as an
  // empty string.
  const isTold = typeof failure === 'string' || failure instanceof Error;
  return isTold && messageOf(failure).trim() ? messageOf(failure) : '';
}
