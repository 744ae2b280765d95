/*
 * Carries models and group members through the browser's drag and drop as JSON text. A model
 * travels as plain text, which a drag from anywhere may also hold, so takeModel checks what it
 * reads. A member has a type of its own, and takeModel finds no text in such a drag.
 */
import type { DragEvent } from 'react';
import { isRecord, parseRecord } from '../../shared/api/json_record';
import type { ModelIdentity } from '../../shared/api/model_records';
import { identityOf } from './model_identity';

/** A member on its way to another place in its group. */
export interface DraggedMember {
  groupId: string;
  position: number;
}

const MEMBER_TYPE = 'application/x-tessarin-group-member';

export function putModel({ dataTransfer }: DragEvent, model: ModelIdentity): void {
  dataTransfer.effectAllowed = 'copyMove';
  dataTransfer.setData('text/plain', JSON.stringify(identityOf(model)));
}

/** The model that was dropped; nothing for a text from elsewhere. */
export function takeModel({ dataTransfer }: DragEvent): ModelIdentity | null {
  const dropped = parseRecord(dataTransfer.getData('text/plain'));
  if (!isRecord(dropped)) return null;
  const { providerInstanceId, modelId, wireProtocol } = dropped;
  if (typeof providerInstanceId !== 'string' || typeof modelId !== 'string') return null;
  // The protocol may be missing: such a text still gives a model, with '' as its wireProtocol.
  return { providerInstanceId, modelId, wireProtocol: typeof wireProtocol === 'string' ? wireProtocol : '' };
}

export function putMember({ dataTransfer }: DragEvent, member: DraggedMember): void {
  dataTransfer.effectAllowed = 'move';
  dataTransfer.setData(MEMBER_TYPE, JSON.stringify(member));
}
