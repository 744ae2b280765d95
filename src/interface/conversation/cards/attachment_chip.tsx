/*
 * Shows a file of a message as a small chip with its name, its size and a button that quotes it.
 */
import { Paperclip } from 'lucide-react';
import type { FilePart } from '../../messages/records/chat_message';
import { formatBytes } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { showName } from '../../texts/visible_controls';
import { quoteAttachment } from './attachment_part';
import { QuoteButton } from './quote_button';
import './file_cards.css';

/** A file of a message that is no picture. */
export function AttachmentChip({ part }: { part: FilePart }) {
  const translate = useMessages();
  // A missing name and one of spaces alone both get the translated label, and the quote carries
  // the same name as the chip.
  const name = showName(part.name?.trim() ?? '') || translate('chat.attachmentUntitled');
  // The brackets belong to the size, so an empty text drops them too.
  const size = formatBytes(part.size);
  return (
    <div className="message-attachment" data-testid="message-attachment">
      <Paperclip aria-hidden />
      <span className="truncate">{name}</span>
      {size && <small>({size})</small>}
      <QuoteButton
        testId="message-attachment-quote-btn"
        name={name}
        makeQuote={() => quoteAttachment(part, name)}
      />
    </div>
  );
}
