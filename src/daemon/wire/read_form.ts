import { Refusal } from '../common/refusal';
import type { HttpCall } from './method_table';

export const parseForm = (body: Buffer, contentType = ''): Promise<FormData> =>
  new Response(new Uint8Array(body), { headers: { 'content-type': contentType } }).formData();

export async function readForm({ request, body }: HttpCall): Promise<FormData> {
  const content = await body();
  try {
    return await parseForm(content, request.headers['content-type']);
  } catch {
    throw new Refusal('invalid_argument', 'The request is not a valid form.');
  }
}
