import { type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { API_KEY_MASK, type CodexImportResult, TOKEN_MASK } from '../../../shared/api/provider_records';
import { requestTexts } from '../../common/texts/request_texts';

/** The names by which a value may go: those to try in the answer, its account, its sign-in and that one's tokens. */
const memberNames = {
  apiKey: [
    ['key', 'OPENAI_API_KEY', 'openai_api_key', 'apiKey'],
    ['key', 'OPENAI_API_KEY', 'apiKey'],
    ['OPENAI_API_KEY', 'openai_api_key', 'apiKey', 'key'],
  ],
  accessToken: [
    ['accessToken', 'access_token'],
    ['accessToken', 'access_token'],
    ['accessToken', 'access_token'],
    ['access_token', 'accessToken'],
  ],
  accountId: [
    ['accountId', 'account_id'],
    ['accountId', 'account_id'],
    ['accountId', 'account_id'],
    ['account_id', 'accountId'],
  ],
  alias: [
    ['alias', 'email'],
    ['alias', 'email'],
    ['email', 'alias'],
  ],
};

/** The local sign-in that the daemon has found, in whichever of its forms it came. */
export function normalizeCodexImportResult(answer: JsonRecord): CodexImportResult {
  if (answer.ok === false || answer.success === false) {
    const reason = textOf(answer, 'errorMessage', 'message', 'error').trim();
    return { success: false, errorMessage: reason || requestTexts().noCodexLogin };
  }
  const account = recordOf(answer.account);
  const auth = recordOf(answer.auth);
  const places = [answer, account, auth, recordOf(auth.tokens)];
  const find = (names: readonly string[][]) =>
    names.map((members, index) => textOf(places[index] ?? {}, ...members).trim()).find(Boolean);

  const apiKey = find(memberNames.apiKey);
  const key = apiKey ?? find(memberNames.accessToken);
  const accountId = find(memberNames.accountId);
  const alias = find(memberNames.alias);
  const isApiKey = apiKey !== undefined || account.authType === 'api_key';
  return {
    success: true,
    ...(accountId && { accountId }),
    ...(alias && { alias }),
    ...(key && { key, maskedKey: isApiKey ? API_KEY_MASK : TOKEN_MASK }),
    authType: isApiKey ? 'api_key' : 'oauth',
  };
}
