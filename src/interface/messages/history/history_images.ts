/*
 * Collects the inline images of a stored message in one common shape. The message's own images and
 * those in its model messages come first; the replayed messages in the metadata are read only when
 * these yield nothing.
 */
import { isRecord, parseRecord, recordOf, recordsOf, textOf } from '../../../shared/api/json_record';
import { type HistoryMessage, metadataTextOf } from './history_message';

/**
 * In characters, an eighth of `MAX_PARSED_METADATA`. It applies to metadata that is still text; a
 * record is used at any size.
 */
const MAX_REPLAY_METADATA = 64 * 1024;

interface HistoryImage {
  dataBase64: string;
  mediaType: string;
  name?: string;
}

function parseHistoryImage(value: unknown): HistoryImage | null {
  if (!isRecord(value)) return null;
  const dataBase64 = textOf(value, 'dataBase64', 'data_base64', 'data', 'imageData').trim();
  // An entry without data is refused, whatever else it says, and `imagesOf` filters the null out.
  if (dataBase64 === '') return null;
  const mediaType = textOf(value, 'mediaType', 'media_type', 'mimeType').trim() || 'image/png';
  const name = textOf(value, 'name').trim();
  return { dataBase64, mediaType, ...(name && { name }) };
}

const imagesOf = (list: unknown): HistoryImage[] =>
  recordsOf(list)
    .map(parseHistoryImage)
    .filter((image) => image !== null);

const imagesInside = (messages: unknown): HistoryImage[] =>
  recordsOf(messages).flatMap(({ images }) => imagesOf(images));

/** The images that a stored message carries inline, in whichever of its fields the daemon put them. */
export function extractHistoryImages(message: unknown): HistoryImage[] {
  if (!isRecord(message)) return [];
  const history: HistoryMessage = message;
  const { images, modelMessages, metadataJson } = history;
  const found = [...imagesOf(images), ...imagesInside(modelMessages)];
  // The metadata is not parsed once an image has turned up, so the two sources are never mixed.
  if (found.length > 0) return found;

  const text = metadataTextOf(history);
  const metadata = recordOf(
    isRecord(metadataJson) ? metadataJson : text.length > MAX_REPLAY_METADATA ? undefined : parseRecord(text),
  );
  const replays = [
    metadata._modelReplayMessages,
    metadata.modelReplayMessages,
    metadata._model_replay_messages,
  ];
  // The first of the fields that is an array is taken, even an empty one; the others are then not
  // looked at.
  return imagesInside(replays.find(Array.isArray));
}
