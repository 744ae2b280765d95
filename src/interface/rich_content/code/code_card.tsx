/*
 * Draws the frame of a code block: a header with the language, optional controls and a copy
 * button, above whatever children it is given.
 */
import { Check, Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { useCopy } from '../../stores/use_copy';
import { useMessages } from '../../texts/message_formatter';
import './code_card.css';

function CopyButton({ code }: { code: string }) {
  const t = useMessages();
  // While `copied` is true, the label, icon and data attribute all tell so.
  const { copied, copy } = useCopy();
  const label = t(copied ? 'common.copied' : 'chat.copyCode');
  return (
    <button
      type="button"
      data-testid="code-copy"
      data-copied={copied || undefined}
      aria-label={label}
      onClick={() => copy('code', code)}
    >
      {copied ? <Check aria-hidden /> : <Copy aria-hidden />}
      <span>{label}</span>
    </button>
  );
}

interface CodeCardProps {
  /**
   * What the copy button copies, passed apart from the children because these may be markup or a
   * diagram.
   */
  code: string;
  language: string;
  /** Controls of the content, before the copy button. */
  controls?: ReactNode;
  children: ReactNode;
}

/** The frame around code and diagrams. */
export function CodeCard({ code, language, controls, children }: CodeCardProps) {
  // Both an empty language and 'plaintext' are shown as 'text'.
  const shownLanguage = language && language !== 'plaintext' ? language : 'text';
  return (
    <div className="code-card" dir="ltr" data-testid="code-block" data-language={shownLanguage}>
      <div className="code-card-header">
        <span>{shownLanguage}</span>
        {controls}
        <CopyButton code={code} />
      </div>
      {children}
    </div>
  );
}
