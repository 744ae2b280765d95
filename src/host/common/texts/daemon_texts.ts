/*
 * Words what the user hears about the daemon: a lost connection, a start that failed, an
 * unexpected end. The default name of a space comes from the shared records, so it is changed
 * there and not here. Port 40821 and the 30 seconds are written into the sentences instead of
 * being passed in, so a change of either has to be made here too, in both languages.
 */
import { defaultSpaceNames } from '../../../shared/api/team_records';
import { createHostTexts } from './host_texts';

/** News of the daemon and of the link to it. */
export const daemonTexts = createHostTexts({
  'zh-CN': {
    daemonReconnecting: '与守护进程连接断开，正在尝试重新连接…',
    daemonClosedUnexpectedly: '守护进程连接异常关闭。',
    daemonClosed: '与守护进程连接已断开。',
    daemonDisconnectedFallback: '连接已断开',
    notAnswering: '守护进程没有响应。可以在“守护进程”页面重启它。',
    stillRunning: '旧守护进程未在截止时间前退出，拒绝并行启动新进程。',
    unnamedSpace: '未命名',
    defaultSpace: defaultSpaceNames.zh,
    portTaken: '回环端口 40821 已被占用，可能已有 tessarind 或其他程序正在运行。',
    diskFull: '磁盘已满，守护进程无法保存数据。请腾出空间后重试。',
    folderNotWritable: '守护进程无法写入数据目录，请检查该目录的权限。',
    portUnusable: '绑定回环端口 40821 失败，守护进程无法初始化端口锁。',
    startedTooSlowly: '守护进程启动超时（超过 30 秒无响应）。',
    // Both parts are strings, while Node reports null for the code when a signal ended the
    // process, and for the signal when it exited by itself. The caller therefore has to turn the
    // missing one into text first.
    exited: (code: string, signal: string) => `守护进程异常退出（退出码: ${code}, 信号: ${signal}）。`,
    keepsEnding: '守护进程每次启动后很快就退出，已停止自动重启。可以手动重启它。',
    // Expects the module's bare name, since a whole error message would not fit between the
    // brackets.
    lacksModule: (module: string) => `守护进程缺少运行依赖（${module}），请检查运行环境后重试。`,
    notStarted: '守护进程启动失败，请检查运行环境后重试。',
    notStartedForUnknownReason: '守护进程启动失败（未知错误）。',
    details: '日志摘要: ',
  },
  'en-US': {
    daemonReconnecting: 'Daemon connection lost, attempting to reconnect...',
    daemonClosedUnexpectedly: 'Daemon connection closed unexpectedly.',
    daemonClosed: 'Daemon connection closed.',
    daemonDisconnectedFallback: 'Disconnected',
    notAnswering: 'The daemon doesn’t answer. You can restart it on the page “Daemon”.',
    stillRunning: 'The daemon did not end in time, so no new one was started beside it.',
    unnamedSpace: 'Untitled',
    defaultSpace: defaultSpaceNames.en,
    portTaken: 'Loopback port 40821 is already in use. Another tessarind or application may be running.',
    diskFull: 'The disk is full, so the daemon can’t keep anything. Free some space and try again.',
    folderNotWritable: 'The daemon can’t write to its data folder. Check the permissions of the folder.',
    portUnusable: 'Failed to bind loopback port 40821. Port lock initialization failed.',
    startedTooSlowly: 'Daemon startup timed out after 30 seconds.',
    // Code “1” and signal “none” give “(code: 1, signal: none)”; an empty signal would leave its
    // label with nothing behind it.
    exited: (code: string, signal: string) =>
      `Daemon process exited unexpectedly (code: ${code}, signal: ${signal}).`,
    keepsEnding:
      'The daemon ended soon after each start, so it is no longer started by itself. You can restart it.',
    lacksModule: (module: string) =>
      `Daemon is missing a required dependency (${module}). Please verify your environment and retry.`,
    notStarted: 'Daemon failed to start. Please verify your environment and retry.',
    notStartedForUnknownReason: 'Daemon startup failed (unknown error).',
    details: 'Details: ',
  },
});
