import { Quote } from 'lucide-react';
import type { MouseEvent } from 'react';
import type { ResourceQuote } from '../../resources/resource_quote';
import { useMessageQuoteScope } from '../../resources/view_contexts';
import { useInLocale } from '../../texts/bilingual_text';

interface QuoteButtonProps {
  testId: string;
  /** The file's. */
  name: string;
  /** Asked for when the button is pressed. */
  makeQuote(): ResourceQuote;
}

/** Mentions a file of a message in the composer, where there is one. */
export function QuoteButton({ testId, name, makeQuote }: QuoteButtonProps) {
  const inLocale = useInLocale();
  const scope = useMessageQuoteScope();
  if (!scope) return null;
  const label = inLocale({ zh: '引用到输入框', en: 'Mention in the composer' });
  const quote = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    scope.quoteResource(makeQuote());
  };
  return (
    <button type="button" data-testid={testId} title={label} aria-label={`${label}: ${name}`} onClick={quote}>
      <Quote aria-hidden />
      <span>{inLocale({ zh: '引用', en: 'Mention' })}</span>
    </button>
  );
}
