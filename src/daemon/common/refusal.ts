import { messageOf } from '../../shared/api/failure';
import { inSystemLanguage, type Wording } from './language';

const statusByCode = {
  invalid_argument: 400,
  failed_precondition: 400,
  unauthenticated: 401,
  permission_denied: 403,
  not_found: 404,
  already_exists: 409,
  aborted: 409,
  resource_exhausted: 413,
  internal: 500,
  unimplemented: 501,
  unavailable: 503,
} as const;

type RefusalCode = keyof typeof statusByCode;

/** A request that the daemon turns down; its message is meant for the caller. */
export class Refusal extends Error {
  override readonly name = 'Refusal';

  constructor(
    readonly code: RefusalCode,
    /** In both languages where a user may read it. */
    message: string | Wording,
    /** The name that callers of the resource endpoints know the failure by. */
    private readonly errorCode?: string,
  ) {
    super(typeof message === 'string' ? message : inSystemLanguage(message));
  }

  get status(): number {
    return statusByCode[this.code];
  }

  toJSON(): object {
    return { code: this.code, message: this.message, errorCode: this.errorCode };
  }
}

/** There is nothing of that kind with the id. */
export const notFound = ({ zh, en }: Wording, id: string): Refusal =>
  new Refusal('not_found', { zh: `${zh}不存在：${id}`, en: `${en} not found: ${id}` });

/** Any failure as the caller sees it. */
export function toRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  return new Refusal('internal', messageOf(error));
}
