import { Check, Copy } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { writeClipboardText } from '../../data/clipboard_operations';
import { useInLocale } from '../../texts/bilingual_text';
import './code_card.css';

const COPIED_MS = 1500;

function CopyButton({ code }: { code: string }) {
  const inLocale = useInLocale();
  const [copies, setCopies] = useState(0);
  const isCopied = copies > 0;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each copy starts the time anew.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopies(0), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copies]);

  const copy = () => {
    if (code === '') return;
    writeClipboardText(code).then(
      () => setCopies((count) => count + 1),
      () => setCopies(0),
    );
  };
  const label = isCopied
    ? inLocale({ zh: '已复制', en: 'Copied' })
    : inLocale({ zh: '复制代码', en: 'Copy code' });
  return (
    <button
      type="button"
      data-testid="code-copy"
      data-copied={isCopied || undefined}
      aria-label={label}
      onClick={copy}
    >
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      <span>{label}</span>
    </button>
  );
}

interface CodeCardProps {
  code: string;
  language: string;
  /** Controls of the content, before the copy button. */
  controls?: ReactNode;
  children: ReactNode;
}

/** The frame around code and diagrams. */
export function CodeCard({ code, language, controls, children }: CodeCardProps) {
  const shownLanguage = language && language !== 'plaintext' ? language : 'text';
  return (
    <div className="code-card" data-testid="code-block" data-language={shownLanguage}>
      <div className="code-card-header">
        <span>{shownLanguage}</span>
        {controls}
        <CopyButton code={code} />
      </div>
      {children}
    </div>
  );
}
