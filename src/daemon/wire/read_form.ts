/*
 * Parses a call's body as a form, lending the platform's `Response` the request's content type,
 * which holds the multipart boundary.
 */
import { Refusal } from '../common/refusal';
import type { HttpCall } from './method_table';

export async function readForm({ request, body }: HttpCall): Promise<FormData> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  const content = await body();
  try {
    return await new Response(content, { headers }).formData();
  } catch {
    throw new Refusal('invalid_argument', 'The request is not a valid form.');
  }
}
