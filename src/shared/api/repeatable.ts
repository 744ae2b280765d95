/**
 * What makes something new, and may have to be asked for again since its answer got lost: a daemon does each key once,
 * and answers a repeat with what it made.
 */
export interface Repeatable {
  idempotencyKey?: string;
}
