import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';

const FRAME_EVENT = 'browser.frame';

/** A picture of the page that an agent's browser shows. */
export interface BrowserFrame {
  /** Empty when the event names none. */
  sessionId: string;
  /** Counts the frames of a session; 0 when the event has no number. */
  frameSeq: number;
  /** In pixels; 0 when unknown. */
  width: number;
  height: number;
  dataBase64: string;
  format: string;
  source: string;
  capturedAtUnixMs: number;
}

const firstNumber = (...values: unknown[]) => values.find((value) => typeof value === 'number') ?? 0;

function contentOf(event: JsonRecord): JsonRecord | undefined {
  if (typeof event.payloadJson === 'string') return parseRecord(event.payloadJson);
  return isRecord(event.data) ? event.data : event;
}

/** The frame in an envelope of a chat's stream, or in a bare event; null for everything else. */
export function parseBrowserFrameEvent(value: unknown): BrowserFrame | null {
  if (!isRecord(value)) return null;
  const event = isRecord(value.event) ? value.event : value;
  const type = [event.eventType, event.event, event.type].find((name) => typeof name === 'string');
  const content = type === FRAME_EVENT ? contentOf(event) : undefined;
  if (!content) return null;

  const { dataBase64, format, mimeType, sessionId, source, capturedAtUnixMs } = content;
  if (typeof dataBase64 !== 'string' || dataBase64 === '') return null;
  const declaredFormat = typeof mimeType === 'string' && mimeType.includes('png') ? 'png' : 'jpeg';
  return {
    sessionId: typeof sessionId === 'string' ? sessionId : '',
    frameSeq: firstNumber(content.frameSeq, content.frameId),
    width: firstNumber(content.width, content.deviceWidth),
    height: firstNumber(content.height, content.deviceHeight),
    dataBase64,
    format: typeof format === 'string' ? format : declaredFormat,
    source: typeof source === 'string' ? source : FRAME_EVENT,
    capturedAtUnixMs: typeof capturedAtUnixMs === 'number' ? capturedAtUnixMs : Date.now(),
  };
}
