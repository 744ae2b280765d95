/*
 * Reads the loosely shaped input and output of a tool call, to tell whether it took a picture and
 * which address stands for its result. Both functions turn the output into a record first, so text
 * that holds no JSON record counts as an empty one. They look into the call and into its `param`,
 * and the first usable name decides.
 */
import { type JsonRecord, parseRecord, recordOf, textOf } from '../../shared/api/json_record';
import { addressOfPath, parseResourceLocator } from './resource_address';

/** A tool's output as a record; tools also give it as JSON text. */
const outputRecord = (output: unknown): JsonRecord =>
  typeof output === 'string' ? (parseRecord(output) ?? {}) : recordOf(output);

/** Whether a browser tool's call took a picture of the page. */
export function isBrowserScreenshotResult(category: unknown, input?: unknown, output?: unknown): boolean {
  if (category !== 'browser') return false;
  const call = recordOf(input);
  const param = recordOf(call.param);
  const operation =
    call.operator ?? call.op ?? call.action ?? call.method ?? param.operator ?? param.op ?? param.action;
  // A missing operation becomes the text 'undefined', which matches neither name, and the output
  // then decides.
  if (['screenshot', 'capture'].includes(String(operation).trim().toLowerCase())) return true;

  const result = outputRecord(output);
  return (
    /^(attachment|image):\/\//.test(textOf(result, 'uri', 'Uri')) ||
    textOf(result, 'attachmentId', 'AttachmentId') !== '' ||
    textOf(result, 'status', 'Status').toLowerCase().includes('screenshot')
  );
}

/** The address of what a tool's call produced or was about, or null when it names none. */
export function resolveResourceUri(output: unknown, input?: unknown, kind?: string): string | null {
  const toAddress = (value: string): string => {
    if (parseResourceLocator(value).kind !== 'rejected') return value;
    // A kind that is no media scheme, such as 'music', gives 'file'.
    const scheme = (['image', 'video', 'audio'] as const).find((media) => media === kind) ?? 'file';
    const [, place] = /^[a-z][a-z0-9+.-]*:\/\/(.*)$/is.exec(value) ?? [];
    return place === undefined ? addressOfPath(value, scheme) : `${scheme}://${place}`;
  };
  const read = (record: JsonRecord, name: string, capitalisedName: string) =>
    textOf(record, name, capitalisedName).trim();

  const result = outputRecord(output);
  const attachmentId = read(result, 'attachmentId', 'AttachmentId');
  const path = read(result, 'path', 'Path');
  const call = recordOf(input);
  const param = recordOf(call.param);
  const paramPlace = read(param, 'uri', 'Uri') || read(param, 'path', 'Path');
  // The output comes before the input, and an empty text falls through to the next source.
  return (
    read(result, 'uri', 'Uri') ||
    (attachmentId && `attachment://${attachmentId}`) ||
    (path && toAddress(path)) ||
    read(call, 'uri', 'Uri') ||
    (paramPlace && toAddress(paramPlace)) ||
    null
  );
}
