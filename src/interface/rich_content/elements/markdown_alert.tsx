import { CircleAlert, Info, Lightbulb, type LucideIcon, OctagonAlert, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import type { AlertKind } from '../markdown/markdown_syntax';

const kinds: Record<AlertKind, { title: string; Icon: LucideIcon }> = {
  note: { title: '注意 · Note', Icon: Info },
  tip: { title: '提示 · Tip', Icon: Lightbulb },
  important: { title: '重要 · Important', Icon: CircleAlert },
  warning: { title: '警告 · Warning', Icon: TriangleAlert },
  caution: { title: '当心 · Caution', Icon: OctagonAlert },
};

export function MarkdownAlert({ alertKind, children }: { alertKind: AlertKind; children: ReactNode }) {
  const { title, Icon } = kinds[alertKind];
  return (
    <div className="markdown-alert" data-testid="markdown-alert" data-alert={alertKind}>
      <div className="markdown-alert-title">
        <Icon aria-hidden />
        <span data-testid="alert-title">{title}</span>
      </div>
      <div data-slot="alert-content">{children}</div>
    </div>
  );
}
