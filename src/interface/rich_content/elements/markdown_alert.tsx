/*
 * Draws a markdown alert as a titled box with an icon around its content. The kind picks title and
 * icon from one table and is also written to `data-alert`.
 */
import { CircleAlert, Info, Lightbulb, type LucideIcon, OctagonAlert, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { type BilingualText, useInLocale } from '../../texts/bilingual_text';
import type { AlertKind } from '../markdown/markdown_syntax';

/**
 * The `Record` type demands an entry for each `AlertKind`, so adding a kind there fails to compile
 * until it has a title and an icon here.
 */
const kinds: Record<AlertKind, { title: BilingualText; Icon: LucideIcon }> = {
  note: { title: { zh: '注意 · Note', en: 'Note' }, Icon: Info },
  tip: { title: { zh: '提示 · Tip', en: 'Tip' }, Icon: Lightbulb },
  important: { title: { zh: '重要 · Important', en: 'Important' }, Icon: CircleAlert },
  warning: { title: { zh: '警告 · Warning', en: 'Warning' }, Icon: TriangleAlert },
  caution: { title: { zh: '当心 · Caution', en: 'Caution' }, Icon: OctagonAlert },
};

export function MarkdownAlert({ alertKind, children }: { alertKind: AlertKind; children: ReactNode }) {
  const inLocale = useInLocale();
  // Renamed with a capital in the table, since JSX takes a lowercase tag for an HTML element.
  const { title, Icon } = kinds[alertKind];
  return (
    <div className="markdown-alert" data-testid="markdown-alert" data-alert={alertKind}>
      <div className="markdown-alert-title">
        <Icon aria-hidden />
        <span data-testid="alert-title">{inLocale(title)}</span>
      </div>
      <div data-slot="alert-content">{children}</div>
    </div>
  );
}
