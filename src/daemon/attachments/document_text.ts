import type { Wording } from '../common/language';
import type { AttachmentStore, DocumentText } from './attachment_store';
import { drawText, isPdf } from './pdf_text';

export const onlyBeginning: Wording = {
  zh: '文件太长，模型只读到了开头部分。',
  en: 'The file is too long: the model was given only its beginning.',
};
const damaged: Wording = {
  zh: '文件已损坏或有密码保护，模型无法读取。',
  en: 'The file is damaged or locked with a password, so the model can’t read it.',
};
const onlyPictures: Wording = {
  zh: '文件只有页面图片，没有文字，模型无法读取。',
  en: 'The file holds pictures of pages and no text, so the model can’t read it.',
};

/** What a model that reads the text of a document doesn't get of it, for the user; null when it gets all. */
export function lackOf({ text, pages, picturePages = 0 }: DocumentText): Wording | null {
  if (pages === 0) return damaged;
  if (text === '') return onlyPictures;
  if (picturePages === 0) return null;
  return {
    zh: `${pages} 页中有 ${picturePages} 页是图片，模型无法读取。`,
    en: `The model can’t read pages that are pictures: ${picturePages} of ${pages}.`,
  };
}

/** What a model has to know that reads the text of a document, beside the text. */
export function listNotes(
  name: string,
  { pages, picturePages = 0, isCut }: Omit<DocumentText, 'text'> & { isCut: boolean },
): string[] {
  return [
    isCut ? `The rest of ${name} is too long for you.` : '',
    picturePages > 0
      ? `Pages of ${name} that are pictures, as in a scan, so that you cannot read them: ${picturePages} of ${pages}.`
      : '',
  ].flatMap((note) => (note === '' ? [] : `[${note} Tell the user so.]`));
}

/** Draws the text out of those attachments that are documents, once for each. */
export async function readAttachments(
  attachments: AttachmentStore,
  sessionId: string,
  ids: readonly string[],
  signal: AbortSignal,
): Promise<void> {
  for (const id of ids) {
    const record = attachments.find(sessionId, id);
    if (!record || !isPdf(record) || attachments.textOf(sessionId, id)) continue;
    attachments.keepText(sessionId, id, await drawText(attachments.read(sessionId, id), signal));
  }
}
