/*
 * Pulls structure out of the free text that agents write: error codes to show with a report, list
 * items with their numbers, and titles without the tool's id. The functions are pure and keep no
 * state between calls. feedbackErrorCodes joins two fields, hands them to extractErrorCodes and
 * cuts the result; the others stand alone.
 */
import { describeTool } from '../tools/tool_identity';

const SHOWN_CODES = 2;

/** `[CODE]`, an HTTP failure, or a constant in capitals. */
const codePattern = /\[([A-Z][A-Z0-9_]{2,})\]|\bHTTP[\s/-]*([45]\d\d)\b|\b([A-Z][A-Z0-9]*(?:_[A-Z0-9]+)+)\b/g;

export function extractErrorCodes(text: string): string[] {
  const codes = [...text.matchAll(codePattern)].map(([, bracketed, status, constant]) =>
    status ? `HTTP ${status}` : (bracketed ?? constant ?? ''),
  );
  // A Set keeps the order of first sight, so a later cut drops the last codes. A bare [HTTP] names
  // no failure and goes.
  return [...new Set(codes)].filter((code) => code !== 'HTTP');
}

export const feedbackErrorCodes = ({ problem = '', suggestion = '' }): string[] =>
  extractErrorCodes(`${problem}\n${suggestion}`).slice(0, SHOWN_CODES);

interface NumberedItem {
  /** Empty for text without a number of its own. */
  ordinal: string;
  text: string;
}

const FIRST_CIRCLED = '①'.charCodeAt(0);
/**
 * Both markers in "1. a 2) b" match; "1.5" doesn't, as a digit follows the dot.
 */
const markerPattern = /(?<=^|[\s,，;；:：])(?:[(（]?(?:(\d{1,2})(?:[.．:：](?!\d)|[、)）])|([①-⑳])))/g;

/** Agents write lists into one text: "1. … 2. …". */
export function splitNumberedItems(text = ''): NumberedItem[] {
  const whole = text.replace(/\r\n?/g, '\n').trim();
  const markers = [...whole.matchAll(markerPattern)];
  // Text before the first marker gets an empty ordinal. ② gives "2", its code being one above ①.
  const pieces = [
    { ordinal: '', text: whole.slice(0, markers[0]?.index ?? whole.length) },
    ...markers.map((marker, index) => ({
      ordinal: marker[1] ?? String((marker[2]?.charCodeAt(0) ?? 0) - FIRST_CIRCLED + 1),
      text: whole.slice(marker.index + marker[0].length, markers[index + 1]?.index ?? whole.length),
    })),
  ];
  return pieces.map((piece) => ({ ...piece, text: piece.text.trim() })).filter((piece) => piece.text !== '');
}

/** The title without the tool's id in front, which stands beside it anyway. */
export function stripToolPrefixFromTitle(title: string, toolName: string): string {
  const trimmed = title.trim();
  const { canonical, shortName } = describeTool(toolName);
  // A separator must follow the id, so a longer word that begins alike stays. A title with nothing
  // after the id comes back whole.
  const prefix = [canonical, shortName].find(
    (id) => trimmed.toLowerCase().startsWith(id.toLowerCase()) && /^[\s:：·-]/.test(trimmed.slice(id.length)),
  );
  return (prefix && trimmed.slice(prefix.length).replace(/^[\s:：·-]+/, '')) || title;
}
