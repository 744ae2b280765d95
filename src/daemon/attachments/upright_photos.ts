import { setTimeout as wait } from 'node:timers/promises';
import { TURN_ARGUMENT } from '../common/scale_argument';
import type { AttachmentStore } from './attachment_store';
import { clearPhotoData, UPRIGHT } from './photo_data';
import { remakePicture } from './picture_process';

/** A question that comes before all of its photos are upright goes then; they tell their turn, which some services heed. */
const LONGEST_WAIT_MS = 5000;

/** By the ids of the attachments, also of those that need no turn. */
const turned = new Map<string, Promise<void>>();

async function turn(attachments: AttachmentStore, sessionId: string, id: string): Promise<void> {
  if (!attachments.find(sessionId, id)?.mime_type.startsWith('image/')) return;
  const read = () => {
    if (!attachments.find(sessionId, id) || attachments.uprightOf(sessionId, id)) return null;
    const photo = clearPhotoData(attachments.read(sessionId, id));
    return photo.turn === UPRIGHT ? null : photo.picture;
  };
  const upright = await remakePicture(read, TURN_ARGUMENT);
  // The photo may have been removed meanwhile.
  if (upright && attachments.find(sessionId, id)) attachments.keepUpright(sessionId, id, upright);
}

/** Makes the upright copy of a photo that lies on its side: many services pass over what its data say of that. */
export function turnPhoto(attachments: AttachmentStore, sessionId: string, id: string): Promise<void> {
  const turning = turned.get(id) ?? turn(attachments, sessionId, id).catch(console.error);
  turned.set(id, turning);
  return turning;
}

/** Waits until photos are upright, but not for long. */
export async function awaitPhotos(
  attachments: AttachmentStore,
  sessionId: string,
  ids: readonly string[],
  signal: AbortSignal,
): Promise<void> {
  const over = new AbortController();
  const latestFirst = ids.toReversed().map((id) => turnPhoto(attachments, sessionId, id));
  const limit = wait(LONGEST_WAIT_MS, undefined, { signal: AbortSignal.any([signal, over.signal]) });
  await Promise.race([Promise.all(latestFirst), limit]).finally(() => over.abort());
}
