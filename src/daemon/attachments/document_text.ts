import { parseJson } from '../../shared/api/json_record';
import { decodeText } from '../../shared/text_decoding';
import type { Wording } from '../common/language';
import { askOtherProcess } from '../common/other_process';
import { READ_ARGUMENT } from '../common/read_argument';
import { RecentMap } from '../state/recent_map';
import { type AttachmentStore, type DocumentText, isDocumentText } from './attachment_store';
import { drawText, isPdf } from './pdf_text';

type NamedFile = Parameters<typeof isPdf>[0];

/** Whether a file is, by its name or type, one that holds its text in a form of its own. */
export const isDocument = (file: NamedFile): boolean =>
  isPdf(file) ||
  /\.(docx|xlsx|pptx)$/i.test(file.name) ||
  /^application\/vnd\.openxmlformats-officedocument\./.test(file.mime_type ?? '');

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
const tooLarge: Wording = {
  zh: '文件解压后超过 100 MB，模型无法读取。',
  en: 'Unpacked, the file is larger than 100 MB, so the model can’t read it.',
};

const notNow: Wording = {
  zh: '文件暂时无法读取，下次提问时会再试。',
  en: 'The file couldn’t be read just now; the next question tries again.',
};

/** What a model that reads the text of a document doesn't get of it, for the user; null when it gets all. */
export function lackOf({
  text,
  pages,
  picturePages = 0,
  isCut,
  isTooLarge,
  isUnread,
}: DocumentText): Wording | null {
  if (isUnread) return notNow;
  if (isTooLarge) return tooLarge;
  if (pages === 0) return damaged;
  if (text === '') return onlyPictures;
  if (isCut) return onlyBeginning;
  if (picturePages === 0) return null;
  return {
    zh: `${pages} 页中有 ${picturePages} 页是图片，模型无法读取。`,
    en: `The model can’t read pages that are pictures: ${picturePages} of ${pages}.`,
  };
}

/** What a model has to know that reads the text of a document, beside the text. */
export function listNotes(
  name: string,
  { pages, picturePages = 0, isCut }: Omit<DocumentText, 'text'>,
): string[] {
  return [
    isCut ? `The rest of ${name} is too long for you.` : '',
    picturePages > 0
      ? `Pages of ${name} that are pictures, as in a scan, so that you cannot read them: ${picturePages} of ${pages}.`
      : '',
  ].flatMap((note) => (note === '' ? [] : `[${note} Tell the user so.]`));
}

export const unreadDocument: DocumentText = { text: '', pages: 0, isUnread: true };

/** The readable part of a document; null for a file that is none. */
async function readDocument(
  file: NamedFile,
  bytes: Buffer,
  signal: AbortSignal,
  askReader = askOtherProcess,
): Promise<DocumentText | null> {
  if (isPdf(file)) return drawText(bytes, signal);
  // Models have written texts under such names.
  if (!isDocument(file) || decodeText(bytes)) return null;
  const answer = await askReader(READ_ARGUMENT, bytes, signal);
  const text = answer && parseJson(answer.toString());
  return isDocumentText(text) ? text : unreadDocument;
}

const recentDocuments = new RecentMap<DocumentText>(5);

/** The same for a file that a model reads piece by piece. */
export async function readOnce(
  file: NamedFile,
  version: string,
  read: () => Buffer,
  signal: AbortSignal,
): Promise<DocumentText | null> {
  const document = recentDocuments.get(version) ?? (await readDocument(file, read(), signal));
  if (document && !document.isUnread) recentDocuments.set(version, document);
  return document;
}

/** Draws the text out of those attachments that are documents, once for each. */
export async function readAttachments(
  attachments: AttachmentStore,
  sessionId: string,
  ids: readonly string[],
  signal: AbortSignal,
  askReader?: typeof askOtherProcess,
): Promise<void> {
  for (const id of ids) {
    const record = attachments.find(sessionId, id);
    if (!record || !isDocument(record) || attachments.textOf(sessionId, id)) continue;
    const text = await readDocument(record, attachments.read(sessionId, id), signal, askReader);
    if (text && !text.isUnread) attachments.keepText(sessionId, id, text);
  }
}
