/*
 * Joins a prefix to the 32 hex digits of a random UUID.
 */
import { randomUUID } from 'node:crypto';

export function newId(prefix: string): string {
  return `${prefix}_${randomUUID().replaceAll('-', '')}`;
}
