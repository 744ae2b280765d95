/*
 * Frames a setting as a card, with its heading, badge and short hint in the top row and its
 * controls below, where `SettingHint` gives longer explanations.
 */
import type { ReactNode } from 'react';
import { Card, CardContent, CardHeader, CardHeading } from '../../design/card';

interface SettingCardProps {
  /**
   * Names the card for assistive technology; the visible words are in `heading`.
   */
  label: string;
  heading: string;
  badge?: ReactNode;
  /**
   * Shares the row with the heading and is cut off when space runs out, so longer text belongs in
   * `SettingHint`, which wraps.
   */
  hint?: string;
  testid: string;
  children: ReactNode;
}

/** A setting with a hint at its purpose. */
export function SettingCard({ label, heading, badge, hint, testid, children }: SettingCardProps) {
  return (
    <Card variant="muted-line" aria-label={label} testid={testid} className="shrink-0">
      <CardHeader className="justify-start gap-item-gap px-panel pt-card-compact pb-none">
        <CardHeading className="text-sm">{heading}</CardHeading>
        {badge}
        {hint && <span className="ml-auto truncate text-2xs text-muted-foreground">{hint}</span>}
      </CardHeader>
      <CardContent className="flex flex-col gap-card-gap overflow-visible px-panel py-card-compact">
        {children}
      </CardContent>
    </Card>
  );
}

export const SettingHint = ({ children }: { children: ReactNode }) => (
  <p className="text-muted-foreground text-xs leading-relaxed">{children}</p>
);
