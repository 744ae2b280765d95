import type { ImagePart, ModelMessage, TextPart } from 'ai';
import { recordOf } from '../../shared/api/json_record';
import { causeOf } from '../model_client/model_failure';
import type { ServiceRefusal } from '../model_client/model_request';

/** A picture with what it is called, for when it can't be sent. */
export interface PicturePart extends ImagePart {
  image: Uint8Array;
  providerOptions: { picture: { id: string; name: string } };
}

export interface Picture {
  id: string;
  name: string;
  bytes: number;
}

export function readPicture({ image, providerOptions }: ImagePart): Picture {
  const { id, name } = recordOf(providerOptions?.picture);
  return { id: String(id), name: String(name), bytes: image instanceof Uint8Array ? image.length : 0 };
}

export const pictureParts = (messages: readonly ModelMessage[]): ImagePart[] =>
  messages.flatMap(({ role, content }) =>
    role === 'user' && typeof content !== 'string' ? content.filter((part) => part.type === 'image') : [],
  );

export const listPictures = (messages: readonly ModelMessage[]): Picture[] =>
  pictureParts(messages).map(readPicture);

/** Those that the user asks about now. */
export const listLatestPictures = (messages: readonly ModelMessage[]): Picture[] =>
  listPictures(messages.filter(({ role }) => role === 'user').slice(-1));

export const hasPictures = (messages: readonly ModelMessage[]): boolean => listPictures(messages).length > 0;

/**
 * The pictures that a model does without, as far as the user has to hear of it: those of the latest question, and others
 * that are refused for the first time. To a model that sees none they were shown before it was chosen.
 */
export function listMissingPictures(
  messages: readonly ModelMessage[],
  { seesPictures, refusedPictures }: { seesPictures: boolean; refusedPictures: readonly string[] },
  reasonOf: (picture: Picture) => string | undefined,
): Picture[] {
  const latest = listLatestPictures(messages);
  if (!seesPictures) return latest;
  const isNews = (picture: Picture) =>
    reasonOf(picture) === undefined || latest.some(({ id }) => id === picture.id);
  return listPictures(messages).filter((picture) => refusedPictures.includes(picture.id) && isNews(picture));
}

export const replacePictures = (
  messages: readonly ModelMessage[],
  replace: (picture: ImagePart) => ImagePart | TextPart,
): ModelMessage[] =>
  messages.map((message) =>
    message.role !== 'user' || typeof message.content === 'string'
      ? message
      : {
          ...message,
          content: message.content.map((part) => (part.type === 'image' ? replace(part) : part)),
        },
  );

/** Words in place of the refused pictures, or of all of them for a model that sees none. */
export const withoutPictures = (
  messages: readonly ModelMessage[],
  refused: readonly string[] | 'all',
): ModelMessage[] =>
  replacePictures(messages, (part) => {
    if (refused === 'all') return { type: 'text', text: '[A picture, which you cannot see]' };
    const { id, name } = readPicture(part);
    if (!refused.includes(id)) return part;
    return { type: 'text', text: `[Your service has refused the picture ${name}, so you cannot see it.]` };
  });

const ABOUT_NUMBER = /too many|number of images|(at most|up to|maximum of) \d+ (image|picture)/i;
const ABOUT_BYTES = /\b[km]i?b\b|bytes|exceeds? (the )?(maximum|limit|size)|too (large|big)/i;
const ABOUT_SIDES = /pixel|dimension|resolution/i;
const ABOUT_CONTENT =
  /pixel|dimension|resolution|format|process|decod|corrupt|damaged|invalid image|too small|could not|unable|pars(e|ing)/i;

/** Whether a refusal is about pictures, and not about how much there is to read. */
export const isAboutPictures = (status: number | null, detail: string): boolean =>
  (status === 413 || /image|vision|visual|multi-?modal|modalit/i.test(detail)) &&
  !/tokens|context (length|window|size)/i.test(detail);

/** In bytes. Nobody refuses less for its size. */
const SMALL = 100_000;
/** What a photo comes to that was made smaller. */
const LARGE = 1_000_000;

/**
 * How large a picture may be for a service that may have refused the largest for its size, or after that all of them
 * together; null where that isn't likely, or where all have been made smaller.
 */
export function guessMostBytes(
  messages: readonly ModelMessage[],
  refusal: ServiceRefusal,
  {
    mostPictureBytes,
    refusedPictures,
  }: { mostPictureBytes: number | null; refusedPictures: readonly string[] },
): number | null {
  const { status, detail } = refusal;
  const isAboutSize =
    isAboutPictures(status, detail) && (ABOUT_BYTES.test(detail) || ABOUT_SIDES.test(detail));
  // A model looks at less of a smaller picture, and has more room for the rest.
  if (!(isAboutSize || causeOf(refusal) === 'tooLong') || ABOUT_NUMBER.test(detail)) return null;
  const sizes = listPictures(messages)
    .filter(({ id, bytes }) => !refusedPictures.includes(id) && bytes <= (mostPictureBytes ?? bytes))
    .map(({ bytes }) => bytes);
  const largest = Math.max(...sizes, 0);
  if (largest <= SMALL) return null;
  if (mostPictureBytes === null) return largest - 1;
  return largest > LARGE ? LARGE : SMALL;
}

/**
 * Which pictures to leave out after a refusal, the likeliest choice first; none when the service seems to take no pictures
 * at all. `refused` were left out of the request, and `known` of the first one.
 */
export function listOmissions(
  messages: readonly ModelMessage[],
  refusal: ServiceRefusal,
  refused: readonly string[],
  known: readonly string[],
): string[][] {
  const { status, detail } = refusal;
  const pictures = listPictures(messages);
  const isSent = ({ id }: Picture) => !refused.includes(id);
  const sent = pictures.filter(isSent);
  const leaveOut = (omitted: readonly Picture[]) => [[...refused, ...omitted.map(({ id }) => id)]];
  const isAbout = isAboutPictures(status, detail);
  if (isAbout && ABOUT_NUMBER.test(detail)) return leaveOut(sent.slice(0, 1));
  const isAboutBytes = isAbout && ABOUT_BYTES.test(detail) && !ABOUT_SIDES.test(detail);
  if (isAboutBytes || causeOf(refusal) === 'tooLong') {
    return leaveOut(sent.toSorted((left, right) => right.bytes - left.bytes).slice(0, 1));
  }
  if (!isAbout) {
    // The others have been taken before.
    const latest = listLatestPictures(messages).filter(isSent);
    return latest.length > 0 && latest.length < sent.length ? leaveOut(latest) : [];
  }
  if (!ABOUT_CONTENT.test(detail)) return [];
  // It may be any of them, the latest before all: the others have been taken.
  const single = pictures.filter(({ id }) => !known.includes(id)).toReversed();
  return [...single.map(({ id }) => [...known, id]), [...known, ...single.map(({ id }) => id)]];
}
