import { describeInternalIdentifier } from '../../messages/names/internal_identifiers';
import { useMessages } from '../../texts/message_formatter';
import '../links/chips.css';

/** An id that agents write, under a name that people read. */
export function IdentifierChip({ identifier }: { identifier: string }) {
  useMessages(); // The name follows the language.
  const label = describeInternalIdentifier(identifier);
  return (
    <span
      className="markdown-chip"
      data-testid="markdown-identifier-chip"
      data-identifier={identifier}
      data-label={label}
    >
      <span className="markdown-chip-label" data-testid="markdown-identifier-label">
        {label}
      </span>
      <span className="sr-only">{identifier}</span>
    </span>
  );
}
