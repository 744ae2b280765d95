/*
 * Reads single fields from a request whose values may have any type. The optional readers answer
 * null for a missing or mistyped value, while the required ones and `oneOf` throw an
 * `invalid_argument` refusal that names the field. Texts pass through `optionalText`, so the other
 * text readers get them trimmed.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { LONGEST_NAME } from '../../shared/api/longest_name';
import { Refusal } from './refusal';

/** A text with something other than blanks, trimmed; null when there is none. */
export function optionalText(request: JsonRecord, name: string): string | null {
  const value = request[name];
  return typeof value === 'string' && value.trim() !== '' ? value.trim() : null;
}

/**
 * Blanks alone count as missing: `'  '` is refused just as an absent field is.
 */
export function requiredText(request: JsonRecord, name: string): string {
  const value = optionalText(request, name);
  if (value === null)
    throw new Refusal('invalid_argument', { zh: `缺少 ${name}。`, en: `${name} is required.` });
  return value;
}

/**
 * The length is taken after trimming, so blanks around a name don't count towards the limit.
 */
export function optionalName(request: JsonRecord, name: string): string | null {
  const value = optionalText(request, name);
  if (value !== null && value.length > LONGEST_NAME)
    throw new Refusal('invalid_argument', {
      zh: `${name} 太长，最多 ${LONGEST_NAME} 个字符。`,
      en: `${name} is too long: it can have ${LONGEST_NAME} characters at most.`,
    });
  return value;
}

/**
 * A name that is too long throws in `optionalName`; `requiredText` is reached only on null, and
 * then throws.
 */
export const requiredName = (request: JsonRecord, name: string): string =>
  optionalName(request, name) ?? requiredText(request, name);

export function optionalBoolean(request: JsonRecord, name: string): boolean | null {
  const value = request[name];
  return typeof value === 'boolean' ? value : null;
}

/**
 * Doesn't convert: the text `'5'` gives null, as do NaN and the infinities.
 */
export function optionalNumber(request: JsonRecord, name: string): number | null {
  const value = request[name];
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

const USUAL_COUNT = 50;

/** How many entries of a log a query asks for, which carries numbers as text. */
export const requestedCount = (query: JsonRecord): number =>
  Number(optionalText(query, 'limit') ?? USUAL_COUNT);

/**
 * Items that aren't texts are dropped without a refusal, and anything but an array gives an empty
 * list.
 */
export function textList(request: JsonRecord, name: string): string[] {
  const value = request[name];
  return Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string') : [];
}

export function oneOf<Choice extends string>(
  request: JsonRecord,
  name: string,
  choices: readonly Choice[],
): Choice {
  // Compared exactly, with neither trimming nor a change of case.
  const choice = choices.find((candidate) => candidate === request[name]);
  if (!choice)
    throw new Refusal('invalid_argument', {
      zh: `${name} 只能是 ${choices.join('、')} 之一。`,
      en: `${name} must be one of ${choices.join(', ')}.`,
    });
  return choice;
}
