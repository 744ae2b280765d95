/*
 * English words for buttons, states and messages of general use; the type comes from the Chinese
 * catalog, so a key missing here fails the type check.
 */
import type { common as reference } from '../zh_cn/common';

export const common: typeof reference = {
  unexpectedError: 'Unexpected error.',
  unknown: 'Unknown',
  enabled: 'Enabled',
  disabled: 'Disabled',
  loading: 'Loading…',
  cancel: 'Cancel',
  close: 'Close',
  dismiss: 'Dismiss',
  save: 'Save',
  delete: 'Delete',
  edit: 'Edit',
  retry: 'Retry',
  accept: 'Accept',
  hold: 'Hold',
  discard: 'Discard',
  error: 'Action failed',
  copied: 'Copied',
  copy: 'Copy',
  confirm: 'OK',
  description: 'Description',
};
