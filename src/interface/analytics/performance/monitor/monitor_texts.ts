/*
 * Holds the monitor's wording in Chinese and English. The Chinese table sets the shape that the
 * English one must match, and createScreenTexts makes the two exported accessors from both.
 * Callers round their numbers first and store the finished sentence, so a record keeps the
 * language it was written in.
 */
import { counted } from '../../../texts/counted';
import { createScreenTexts } from '../../../texts/screen_texts';

const chinese = {
  processKinds: {
    main: '主进程',
    renderer: '渲染进程',
    gpu: 'GPU 进程',
    network: '网络服务进程',
    audio: '音频服务进程',
    storage: '存储服务进程',
    utility: '工具进程',
    sandbox: '沙箱辅助进程',
    unknown: '未知进程',
  },
  // The dropped share is a whole percentage, not a ratio: 0.123 arrives here as 12.
  frames: (ceiling: number, average: number, longest: number, dropped: number) =>
    `上限 ${ceiling}fps · 平均 ${average}fps · 最长帧 ${longest}ms · 掉帧 ${dropped}%`,
  longTask: (duration: number) => `长任务 ${duration}ms`,
  // The tier names that follow are looked up by the tier itself, so their keys must equal its
  // values.
  droppedFrames: (dropped: number, longest: number) => `渲染掉帧 ${dropped}% · 最长帧 ${longest}ms`,
  orange: '橙档',
  red: '红档',
  slowRequest: (duration: number) => `最近请求 ${duration}ms`,
  failedRequests: (count: number) => `连续 ${count} 次请求失败`,
  cpu: (percent: number) => `CPU ${percent}%`,
  wakeups: (count: number) => `闲置唤醒 ${count}/秒`,
  eventLoop: (duration: number) => `事件循环延迟 ${duration}ms`,
  mainBlocked: (duration: number) => `主进程事件循环延迟 ${duration}ms`,
};

/**
 * A new text starts in the Chinese table; the English one then fails to compile until it has the
 * same key.
 */
type MonitorTexts = typeof chinese;

const english: MonitorTexts = {
  processKinds: {
    main: 'Main process',
    renderer: 'Interface',
    gpu: 'GPU',
    network: 'Network service',
    audio: 'Audio service',
    storage: 'Storage service',
    utility: 'Helper',
    sandbox: 'Sandbox helper',
    unknown: 'Unknown',
  },
  frames: (ceiling, average, longest, dropped) =>
    `at most ${ceiling} fps · average ${average} fps · longest frame ${longest} ms · ${dropped}% dropped`,
  longTask: (duration) => `long task ${duration} ms`,
  droppedFrames: (dropped, longest) => `${dropped}% of frames dropped · longest frame ${longest} ms`,
  orange: 'orange',
  red: 'red',
  slowRequest: (duration) => `Latest request took ${duration} ms`,
  failedRequests: (count) => `${counted(count, 'request')} failed in a row`,
  cpu: (percent) => `CPU ${percent}%`,
  wakeups: (count) => `${count} idle wake-ups/s`,
  eventLoop: (duration) => `event loop delayed by ${duration} ms`,
  mainBlocked: (duration) => `Main process delayed by ${duration} ms`,
};

export const { getTexts: getMonitorTexts, useTexts: useMonitorTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
