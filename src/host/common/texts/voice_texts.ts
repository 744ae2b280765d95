import { createHostTexts } from './host_texts';

/** Why nothing could be dictated. */
export const voiceTexts = createHostTexts({
  'zh-CN': {
    noProgram: '没有找到语音识别程序 whisper-cli，请先安装它。',
    damagedModel: (path: string, bytes: number) => `语音模型文件 ${path} 已损坏或无法加载（${bytes} 字节）。`,
    noModel: (path: string) => `语音模型文件 ${path} 不存在，请先下载。`,
    tooLong: '录音超过 120 秒上限，未能转写。',
    cancelled: '录音已取消。',
    tooShort: '录音过短或没有声音。',
    programGone: '没有找到语音识别程序 whisper-cli。',
    modelUnready: '语音模型 ggml-base.bin 尚未就绪或已损坏，请先下载。',
    failed: (reason: string) => `语音转写失败：${reason}`,
    timedOut: (seconds: number) => `语音转写超过 ${seconds} 秒，已中止。`,
  },
  'en-US': {
    noProgram:
      'whisper-cli executable not found in PATH or standard locations (/opt/homebrew/bin/whisper-cli).',
    damagedModel: (path: string, bytes: number) =>
      `Model file ${path} is corrupted or failed whisper context initialization (${bytes} bytes).`,
    noModel: (path: string) => `Model file ${path} does not exist. Real download is required.`,
    tooLong: 'Recording exceeded the 120-second limit (3,840,000 bytes) and was rejected.',
    cancelled: 'Voice recording was cancelled.',
    tooShort: 'Audio is too short or empty.',
    programGone: 'Local whisper-cli engine not found on system.',
    modelUnready: 'STT model ggml-base.bin not ready or corrupted. Please download model.',
    failed: (reason: string) => `STT execution fault: ${reason}`,
    timedOut: (seconds: number) => `Voice transcription timed out after ${seconds} seconds.`,
  },
});
