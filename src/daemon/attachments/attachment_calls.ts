/*
 * Takes in uploaded files and deletes them on request, each for the session that its owner record
 * leads to. Both ways pass through `requireOwner` first and touch the store only with the session
 * id that it yields. An upload carries the owner as JSON text in a form field, which `parseOwner`
 * has to turn into a record before that.
 */
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import { UNKNOWN_MEDIA_TYPE } from '../../shared/unknown_media_type';
import { Refusal } from '../common/refusal';
import { requiredText } from '../common/request_fields';
import { requestedSession } from '../sessions/session_methods';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import type { MethodTable, RouteTable } from '../wire/method_table';
import { readForm } from '../wire/read_form';
import type { AttachmentStore } from './attachment_store';
import { turnPhoto } from './upright_photos';

interface Parts {
  sessions: SessionStore;
  attachments: AttachmentStore;
}

function requireOwner(daemon: Parts, owner: JsonRecord): SessionRecord {
  if (owner.kind !== 'project') throw new Refusal('invalid_argument', 'The owner must be of kind project.');
  return requestedSession(daemon, owner);
}

function parseOwner(value: unknown): JsonRecord {
  // A file sent in this field becomes the text '[object File]', which fails to parse and is
  // refused like other broken JSON.
  try {
    return recordOf(JSON.parse(String(value)));
  } catch {
    throw new Refusal('invalid_argument', 'owner must be a JSON object.');
  }
}

export const attachmentRoutes: RouteTable<Parts> = {
  async 'POST /api/attachments/upload'(daemon, call) {
    const form = await readForm(call);
    const file = form.get('file');
    // This refuses a plain text field of that name as well as a missing one.
    if (!(file instanceof File)) throw new Refusal('invalid_argument', 'file is missing.');
    const { sessionId } = requireOwner(daemon, parseOwner(form.get('owner')));
    // A file of unknown type has '' as its type, not null, hence `||` for the fallback. The owner
    // is settled by now, so a refused upload stores nothing.
    const stored = daemon.attachments.add(sessionId, {
      name: file.name,
      mimeType: file.type || UNKNOWN_MEDIA_TYPE,
      bytes: new Uint8Array(await file.arrayBuffer()),
    });
    // The answer doesn't wait for the turned copy; until that is kept, `uprightOf` gives null.
    void turnPhoto(daemon.attachments, sessionId, stored.id);
    return {
      attachmentId: stored.id,
      name: stored.name,
      mimeType: stored.mime_type,
      sizeBytes: stored.size_bytes,
      contentHash: stored.content_hash,
      createdAtUnixMs: stored.created_at_unix_ms,
    };
  },
};

export const attachmentMethods: MethodTable<Parts> = {
  DeleteAttachment(daemon, request) {
    const { sessionId } = requireOwner(daemon, recordOf(request.owner));
    // The store throws for an id that it doesn't have in this session, so success means that there
    // was something to delete.
    daemon.attachments.remove(sessionId, requiredText(request, 'attachmentId'));
    return { success: true };
  },
};
