import type { AppLocale } from '../../../shared/api/locale';
import { truncateDaemonLogTail } from '../../common/daemon_text_masking';

const MESSAGE_TAIL_CHARS = 512;

type DaemonFailurePhase = 'resolve-endpoint' | 'connect-startup' | 'runtime-exit' | 'auto-restart';

type DaemonFailureMetadata =
  | { category: 'LOCK_CONFLICT' | 'LOCK_ERROR' | 'TIMEOUT' | 'STARTUP_OR_CONNECTION_FAILURE' }
  | { category: 'EXITED_PREMATURELY'; code: string; signal: string }
  | { category: 'MODULE_NOT_FOUND'; module: string };

interface DaemonFailureLog {
  phase?: DaemonFailurePhase;
  name?: string;
  category: DaemonFailureMetadata['category'];
  code?: string;
  signal?: string;
  module?: string;
  messageTail?: string;
  stderrTail?: string;
}

interface DaemonFailureLogOptions {
  phase?: DaemonFailurePhase;
  error?: unknown;
}

/** The first marker that the message holds decides, wherever in the message it stands. */
function resolveStartupFailureMetadata(rawMessage: string): DaemonFailureMetadata {
  if (rawMessage.includes('TESSARIN_DAEMON_LOCK_CONFLICT')) return { category: 'LOCK_CONFLICT' };
  if (rawMessage.includes('TESSARIN_DAEMON_LOCK_ERROR')) return { category: 'LOCK_ERROR' };
  if (rawMessage.includes('timed out')) return { category: 'TIMEOUT' };
  if (/exited prematurely|Prematurely|terminated unexpectedly/.test(rawMessage)) {
    const [, code = 'unknown', signal = 'none'] = /code=(\d+|null)\s+signal=(\w+)/.exec(rawMessage) ?? [];
    return { category: 'EXITED_PREMATURELY', code, signal };
  }
  const module = /Cannot find module '([\w@./-]+)'/.exec(rawMessage)?.[1];
  return module ? { category: 'MODULE_NOT_FOUND', module } : { category: 'STARTUP_OR_CONNECTION_FAILURE' };
}

/** Splits a failure's own sentence from the daemon's output that it quotes. */
function extractDaemonStderrSummary(rawMessage: string): { message: string; summary: string } {
  const message = rawMessage.trim();
  const details = /(?:^|\s)Details:\s*/.exec(message);
  if (!details) return { message, summary: '' };
  return {
    message: message.slice(0, details.index).trim(),
    summary: truncateDaemonLogTail(message.slice(details.index + details[0].length)),
  };
}

function describeInChinese(failure: DaemonFailureMetadata): string {
  switch (failure.category) {
    case 'LOCK_CONFLICT':
      return '回环端口 40821 已被占用，可能已有 tessarind 或其他程序正在运行。';
    case 'LOCK_ERROR':
      return '绑定回环端口 40821 失败，守护进程无法初始化端口锁。';
    case 'TIMEOUT':
      return '守护进程启动超时（超过 30 秒无响应）。';
    case 'EXITED_PREMATURELY':
      return `守护进程异常退出（退出码: ${failure.code}, 信号: ${failure.signal}）。`;
    case 'MODULE_NOT_FOUND':
      return `守护进程缺少运行依赖（${failure.module}），请检查运行环境后重试。`;
    case 'STARTUP_OR_CONNECTION_FAILURE':
      return '守护进程启动失败，请检查运行环境后重试。';
  }
}

function describeInEnglish(failure: DaemonFailureMetadata): string {
  switch (failure.category) {
    case 'LOCK_CONFLICT':
      return 'Loopback port 40821 is already in use. Another tessarind or application may be running.';
    case 'LOCK_ERROR':
      return 'Failed to bind loopback port 40821. Port lock initialization failed.';
    case 'TIMEOUT':
      return 'Daemon startup timed out after 30 seconds.';
    case 'EXITED_PREMATURELY':
      return `Daemon process exited unexpectedly (code: ${failure.code}, signal: ${failure.signal}).`;
    case 'MODULE_NOT_FOUND':
      return `Daemon is missing a required dependency (${failure.module}). Please verify your environment and retry.`;
    case 'STARTUP_OR_CONNECTION_FAILURE':
      return 'Daemon failed to start. Please verify your environment and retry.';
  }
}

/** The text for the user: what happened, and the masked end of what the daemon printed. */
export function classifyDaemonStartupError(
  rawMessage: string | null | undefined,
  locale: AppLocale = 'zh-CN',
): string {
  const isChinese = locale === 'zh-CN';
  if (!rawMessage) {
    return isChinese ? '守护进程启动失败（未知错误）。' : 'Daemon startup failed (unknown error).';
  }
  const failure = resolveStartupFailureMetadata(rawMessage);
  const { message, summary: details } = extractDaemonStderrSummary(rawMessage);
  const summary =
    details || failure.category !== 'STARTUP_OR_CONNECTION_FAILURE'
      ? details
      : truncateDaemonLogTail(message, MESSAGE_TAIL_CHARS);
  const text = isChinese ? describeInChinese(failure) : describeInEnglish(failure);
  if (!summary) return text;
  return `${text}\n${isChinese ? '日志摘要: ' : 'Details: '}${summary}`;
}

export function buildDaemonStartupFailureLog(
  rawMessage: string,
  options: DaemonFailureLogOptions = {},
): DaemonFailureLog {
  const { message, summary } = extractDaemonStderrSummary(rawMessage);
  const { category, ...fields } = resolveStartupFailureMetadata(rawMessage);
  const messageTail = truncateDaemonLogTail(message || rawMessage, MESSAGE_TAIL_CHARS);
  return {
    ...(options.phase && { phase: options.phase }),
    ...(options.error instanceof Error && { name: options.error.name }),
    category,
    ...fields,
    ...(messageTail && { messageTail }),
    ...(summary && { stderrTail: summary }),
  };
}

export function logDaemonStartupFailure(rawMessage: string, options?: DaemonFailureLogOptions): void {
  console.error('[DAEMON_STARTUP_FAILURE]', buildDaemonStartupFailureLog(rawMessage, options));
}
