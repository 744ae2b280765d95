import { attachmentBudgetBytes } from '../../../shared/api/attachment_budget';
import type { RefusedAttachment } from '../../../shared/api/attachment_records';
import { Failure } from '../../../shared/api/failure';
import { formatErrorMessage } from '../../design/notify';
import { formatBytes } from '../../texts/formats';
import type { ComposerTexts } from '../composer_texts';

/** Why a file did not come into the draft, for whoever tried to add it. */
export function explainRefusal({ name, message, code }: RefusedAttachment, texts: ComposerTexts): string {
  switch (code) {
    case 'PAYLOAD_TOO_LARGE':
      return texts.fileTooLarge(name, formatBytes(attachmentBudgetBytes(name)).replace('.0 ', ' '));
    case 'EISDIR':
      return texts.isFolder(name);
    case 'EMPTY_FILE':
      return texts.fileEmpty(name);
    case 'ENOENT':
    case 'EACCES':
    case 'EPERM':
      return texts.fileUnreadable(name);
    default: {
      const reason = formatErrorMessage(new Failure(message, { code }));
      return name && !reason.includes(name) ? `${name}: ${reason}` : reason;
    }
  }
}
