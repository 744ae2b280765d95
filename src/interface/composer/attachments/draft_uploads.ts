import { atom, computed, type ReadableAtom, readonlyType } from 'nanostores';
import type { AttachmentUploadResult, RefusedAttachment } from '../../../shared/api/attachment_records';
import { failureDetails } from '../../../shared/api/failure';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import {
  chooseAttachments,
  getPathForDroppedFile,
  uploadAttachmentBytes,
  uploadAttachments,
} from '../../data/attachment_operations';
import { readResourceBlob } from '../../data/resource_operations';
import { formatErrorMessage } from '../../design/notify';
import { createObjectUrlSafe } from '../../resources/image_files';
import {
  type Draft,
  type DraftAttachmentPart,
  type DraftPart,
  isAttachmentDraftPart,
} from '../draft/draft_parts';

const isImage = (mimeType: string) => mimeType.startsWith('image/');

export interface UploadTarget {
  projectId: string;
  sessionId: string;
}

/** Frees the pictures of attachments that have left a draft. */
export function releasePreviews(before: Draft, after: Draft = []): void {
  const kept = new Set(after.filter(isAttachmentDraftPart).map(({ previewUrl }) => previewUrl));
  for (const { previewUrl } of before.filter(isAttachmentDraftPart)) {
    if (previewUrl?.startsWith('blob:') && !kept.has(previewUrl)) URL.revokeObjectURL(previewUrl);
  }
}

interface Uploaded {
  result: AttachmentUploadResult;
  /** Those that this page holds itself, so that their pictures need not be read back. */
  files: readonly File[];
}

function toDraftParts({ result, files }: Uploaded, sessionId: string): DraftAttachmentPart[] {
  return result.attachments
    .filter(({ attachmentId }) => attachmentId.trim() !== '')
    .map(({ attachmentId, name, mimeType, sizeBytes }) => {
      const type = mimeType || UNKNOWN_MEDIA_TYPE;
      const file = files.find((each) => each.name === name && (isImage(type) || isImage(each.type)));
      const previewUrl = file && createObjectUrlSafe(file);
      return {
        type: isImage(type) ? 'image' : 'file',
        attachmentId: attachmentId.trim(),
        name: name || 'attachment',
        mimeType: type,
        sessionId,
        ...(Number.isFinite(sizeBytes) && { sizeBytes }),
        ...(previewUrl && { previewUrl }),
      };
    });
}

async function uploadBytes(target: UploadTarget, file: File): Promise<Uploaded> {
  const { name, type } = file;
  try {
    const bytes = await file.arrayBuffer();
    const content = { fileName: name, mimeType: type || UNKNOWN_MEDIA_TYPE, bytes };
    return { result: await uploadAttachmentBytes({ ...target, ...content }), files: [file] };
  } catch (error) {
    // The other files still come into the draft.
    const errors = [{ name, message: formatErrorMessage(error), code: failureDetails(error).code }];
    return { result: { canceled: false, attachments: [], errors }, files: [] };
  }
}

/** A file that was uploaded for another session, as one of this session. */
async function uploadAgain(target: UploadTarget, part: DraftAttachmentPart): Promise<Uploaded> {
  const { attachmentId, sessionId, name, mimeType } = part;
  try {
    const blob = await readResourceBlob({ attachmentId, sessionId });
    const { result } = await uploadBytes(target, new File([blob], name, { type: mimeType }));
    return { result, files: [] };
  } catch (error) {
    const errors = [{ name, message: formatErrorMessage(error) }];
    return { result: { canceled: false, attachments: [], errors }, files: [] };
  }
}

async function uploadEach(target: UploadTarget, files: readonly File[]): Promise<Uploaded[]> {
  const uploaded: Uploaded[] = [];
  for (const file of files) uploaded.push(await uploadBytes(target, file));
  return uploaded;
}

/** Files of the disk are read by the host; the others only exist in the page. */
async function uploadDropped(target: UploadTarget, files: readonly File[]): Promise<Uploaded[]> {
  const located = files.map((file) => ({ file, path: getPathForDroppedFile(file) }));
  const filePaths = located.flatMap(({ path }) => path ?? []);
  const loose = located.filter(({ path }) => !path).map(({ file }) => file);
  const onDisk = filePaths.length > 0 && {
    result: await uploadAttachments({ ...target, filePaths }),
    files: located.filter(({ path }) => path).map(({ file }) => file),
  };
  return [...(onDisk ? [onDisk] : []), ...(await uploadEach(target, loose))];
}

/** A file that is missing in the draft of one conversation. */
interface MissingFile extends RefusedAttachment {
  place: symbol;
}

/**
 * Uploads the files that a screen's composer is given, one batch after the other. `findTarget` answers the session that
 * the message will go to, since no other one can use them; null when there is none. What is refused is told at the
 * conversation whose place was shown then, until the user knows that his message goes without it.
 */
export function createDraftUploads(
  findTarget: () => Promise<UploadTarget | null>,
  shownPlace: ReadableAtom<symbol>,
) {
  const isUploading = atom(false);
  const missing = atom<readonly MissingFile[]>([]);
  let lastTarget: Promise<unknown> = Promise.resolve();
  let lastBatch: Promise<unknown> = Promise.resolve();
  let openBatches = 0;

  /** Two searches at once could make two sessions; a late one could find that of another conversation. */
  function findNextTarget(): Promise<UploadTarget | null> {
    const target = lastTarget.then(findTarget);
    lastTarget = target.catch(() => {});
    return target;
  }

  async function uploadBatch(
    target: Promise<UploadTarget | null>,
    upload: (target: UploadTarget) => Promise<Uploaded[]>,
    place: symbol,
  ): Promise<DraftAttachmentPart[] | null> {
    let refused: readonly RefusedAttachment[] = [];
    let added: DraftAttachmentPart[] = [];
    try {
      const found = await target;
      if (!found) return added;
      const uploaded = await upload(found);
      refused = uploaded.flatMap(({ result }) => result.errors ?? []);
      added = uploaded.flatMap((each) => toDraftParts(each, found.sessionId));
      return added;
    } catch (failure) {
      refused = [{ name: '', message: formatErrorMessage(failure) }];
      return null;
    } finally {
      openBatches -= 1;
      isUploading.set(openBatches > 0);
      // Whoever has tried again has learnt of the new answer.
      const names = new Set(['', ...[...added, ...refused].map(({ name }) => name)]);
      const isAnswered = (file: MissingFile) => file.place === place && names.has(file.name);
      missing.set([
        ...missing.get().filter((file) => !isAnswered(file)),
        ...refused.map((file) => ({ ...file, place })),
      ]);
    }
  }

  function run(
    upload: (target: UploadTarget) => Promise<Uploaded[]>,
    target = findNextTarget(),
    place = shownPlace.get(),
  ): Promise<DraftAttachmentPart[] | null> {
    openBatches += 1;
    isUploading.set(true);
    const batch = lastBatch.then(() => uploadBatch(target, upload, place));
    lastBatch = batch;
    return batch;
  }

  /** Nothing waits for the user, who may have forgotten the dialog: `expectFiles` hears of those that he has chosen. */
  async function choose(
    _partIndex: number,
    expectFiles: (count: number) => void,
  ): Promise<DraftAttachmentPart[] | null> {
    const target = findNextTarget();
    const place = shownPlace.get();
    try {
      const filePaths = await chooseAttachments();
      if (filePaths.length === 0) return [];
      expectFiles(filePaths.length);
      const upload = async (found: UploadTarget) => [
        { result: await uploadAttachments({ ...found, filePaths }), files: [] },
      ];
      return run(upload, target, place);
    } catch (failure) {
      return run(() => Promise.reject(failure), target, place);
    }
  }

  /**
   * The draft with all its files in the session that the message will go to: it may have been written for another one, and
   * no session has another one's files. Null when one of them can't come along; that is told like a refused one.
   */
  async function bringAlong(draft: Draft): Promise<Draft | null> {
    if (!draft.some(isAttachmentDraftPart)) return draft;
    // Where no target can be found, the sending itself will tell why.
    const found = await findNextTarget().catch(() => null);
    const isStray = (part: DraftPart) =>
      isAttachmentDraftPart(part) && part.sessionId !== undefined && part.sessionId !== found?.sessionId;
    if (!found || !draft.some(isStray)) return draft;
    const moved: DraftPart[] = [];
    await run(async () => {
      const uploads: Uploaded[] = [];
      for (const part of draft) {
        if (!isAttachmentDraftPart(part) || !isStray(part)) {
          moved.push(part);
          continue;
        }
        const uploaded = await uploadAgain(found, part);
        uploads.push(uploaded);
        const [{ attachmentId } = {}] = uploaded.result.attachments;
        if (attachmentId) moved.push({ ...part, attachmentId, sessionId: found.sessionId });
      }
      return uploads;
    });
    return moved.length === draft.length ? moved : null;
  }

  return {
    isUploading: readonlyType(isUploading),
    bringAlong,
    /** The files that are missing in the draft on show. */
    missing: computed([missing, shownPlace], (files, place) => files.filter((file) => file.place === place)),
    /** The message has gone without them, or the user takes one of them out. */
    forgetMissing(place: symbol, only?: MissingFile): void {
      missing.set(missing.get().filter((file) => file.place !== place || (only && file !== only)));
    },
    choose,
    paste: (files: readonly File[]) => run((target) => uploadEach(target, files)),
    drop: (files: readonly File[]) => run((target) => uploadDropped(target, files)),
  };
}
