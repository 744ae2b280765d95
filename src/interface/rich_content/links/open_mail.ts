import type { MouseEvent } from 'react';
import { openExternal } from '../../data/clipboard_operations';
import { toastError } from '../../design/notify';

/** Opens a link for mail by way of the host, which keeps from it what only a stranger could want, such as attachments. */
export function openMail(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault();
  openExternal(event.currentTarget.href).catch(toastError);
}
