import { Button } from '../../design/button';
import { useKeptCount } from '../../design/collapsible/kept_state';
import type { TextPart } from '../../messages/records/chat_message';
import { Markdown } from '../../rich_content/markdown/markdown';
import { useFormats } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { countCharacters } from './long_answer';

/** As much as a page can take at a time. */
const PIECES_AT_ONCE = 4;

/** The middle of an overlong answer, of which the reader gets as much as he asks for. */
export function FoldedText({ parts }: { parts: readonly TextPart[] }) {
  const translate = useMessages();
  const { formatCompactCount } = useFormats();
  const [shownCount, setShownCount] = useKeptCount(`unfolded:${parts[0]?.id}`);
  const hidden = parts.slice(shownCount);
  return (
    <>
      {parts.slice(0, shownCount).map(({ id, text }) => (
        <Markdown key={id} text={text} withoutRules />
      ))}
      {hidden.length > 0 && (
        <Button
          variant="outline"
          size="sm"
          data-testid="show-more-of-answer"
          onClick={() => setShownCount(shownCount + PIECES_AT_ONCE)}
        >
          {translate('chat.showMoreOfAnswer', { count: formatCompactCount(countCharacters(hidden)) })}
        </Button>
      )}
    </>
  );
}
