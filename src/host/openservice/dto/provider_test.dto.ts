import { isRecord, textOf } from '../../../shared/api/json_record';
import type { ProviderTestFailure } from '../../../shared/api/provider_records';
import { requestTexts } from '../../common/texts/request_texts';

/** Signs of the cause in the messages of daemons that name none. */
const SIGNS: readonly (readonly [cause: ProviderTestFailure, sign: RegExp])[] = [
  ['key', /\bHTTP 40[13]\b/],
  ['certificate', /(verify|get|self.signed).*certificate/i],
  ['unsafe', /certificate (has expired|is not yet valid)|certificate's altnames/],
  ['foreign', /\bHTTP 40[45]\b|Unexpected token|not valid JSON/i],
  ['down', /\bHTTP 5\d\d\b|fetch failed|\bE(CONN|NOTFOUND|AI_AGAIN|TIMEDOUT|HOSTUNREACH)|timed out|timeout/i],
];

/** The outcome of a provider's test; why it failed is said in the window's language. */
export function describeProviderTest(answer: unknown): unknown {
  if (!isRecord(answer) || answer.success !== false) return answer;
  const movedTo = textOf(answer, 'movedTo');
  if (movedTo) return { ...answer, errorMessage: requestTexts().providerMoved(movedTo) };
  const message = textOf(answer, 'errorMessage');
  const cause =
    SIGNS.find(([known]) => known === answer.cause) ?? SIGNS.find(([, sign]) => sign.test(message));
  return cause ? { ...answer, errorMessage: requestTexts().providerTest[cause[0]] } : answer;
}
