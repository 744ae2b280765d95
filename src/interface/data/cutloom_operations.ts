/*
 * Reaches the host's video project operations and turns delivered media into bytes or a blob.
 * Three of the requests are given a refusal for want of the bridge, while the media request
 * answers with a failed record.
 */
import type { CutloomMedia } from '../../shared/api/cutloom_records';
import { inLocale } from '../texts/bilingual_text';
import { decodeBase64 } from './base64';
import { refusal, requestOperation } from './bridge_operation';

export {
  CUTLOOM_MEDIA_MAX_BYTES,
  CUTLOOM_PROJECT_FILE,
  CUTLOOM_STATUS_FILE,
} from '../../shared/api/cutloom_records';

const UNAVAILABLE = {
  zh: '剪辑工程服务仅可通过 tessarin 桌面端访问。',
  en: 'Video projects can only be used in the tessarin desktop application.',
};

export const getCutloomProject = requestOperation('getCutloomProject', refusal(UNAVAILABLE));
export const getCutloomStatus = requestOperation('getCutloomStatus', refusal(UNAVAILABLE));
export const getCutloomManifest = requestOperation('getCutloomManifest', refusal(UNAVAILABLE));
/**
 * The fallback has the shape of a failed read, so callers can handle a missing bridge in the same
 * `ok: false` branch.
 */
export const getCutloomMedia = requestOperation(
  'getCutloomMedia',
  (): CutloomMedia => ({ ok: false, errorCode: 'BRIDGE_UNAVAILABLE', message: inLocale(UNAVAILABLE) }),
);

/**
 * Narrowed to the successful answer, since the helpers below need its data.
 */
type LoadedMedia = Extract<CutloomMedia, { ok: true }>;

export function decodeCutloomMediaBase64(media: Pick<LoadedMedia, 'dataBase64'>): Uint8Array<ArrayBuffer> {
  return decodeBase64(media.dataBase64);
}

export function cutloomMediaToBlob(media: Pick<LoadedMedia, 'dataBase64' | 'mime'>): Blob {
  return new Blob([decodeCutloomMediaBase64(media)], { type: media.mime });
}
