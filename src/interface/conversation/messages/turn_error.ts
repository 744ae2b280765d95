import { inLocale } from '../../texts/bilingual_text';

export interface DescribedError {
  visible: string;
  /** The whole text, where the user reads something simpler. */
  raw?: string;
}

export function describeMessageError(error: string): DescribedError {
  if (!error.includes('[FORBIDDEN] resource space mismatch')) return { visible: error };
  const visible = inLocale({
    zh: '当前环境无法读取该资源',
    en: 'This resource can’t be read from here',
  });
  return { visible, raw: error };
}

/** Whether the failure lies between here and the model rather than in the turn. */
export const isModelConnectionError = (error: string): boolean =>
  /stream|eof|50[234]|responses|openai|连接|模型服务/i.test(error);
