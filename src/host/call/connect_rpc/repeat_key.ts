import { isRecord } from '../../../shared/api/json_record';

/** The key by which a daemon knows a repeat goes in a header: those that have never heard of it ignore that. */
export function takeRepeatKey(body: unknown): { content: unknown; headers: { 'Idempotency-Key'?: string } } {
  if (!isRecord(body) || typeof body.idempotencyKey !== 'string') return { content: body, headers: {} };
  const { idempotencyKey, ...content } = body;
  return { content, headers: { 'Idempotency-Key': idempotencyKey } };
}
