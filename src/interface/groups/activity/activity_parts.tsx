/*
 * Building blocks for panels that show what a job or connector has done: a frame with a header, a
 * switch, a log with its entries, and labelled facts. None of them keeps state or loads anything;
 * the caller passes in the data, the texts and the handlers. An empty error string means that
 * there is no error, and the error line is then left out.
 */
import { LoaderCircle, RotateCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';
import { ErrorLine, StayingMessages } from '../../design/message_lines';
import { Switch } from '../../design/switch';

/**
 * The label names the section for assistive technology, while the title is the visible heading, so
 * the two may differ.
 */
interface ActivityPanelProps {
  testid: string;
  label: string;
  title: string;
  /** Beside the title. */
  badge?: ReactNode;
  /**
   * Cut off at one line when it is too long, whereas the title wraps. Without it no paragraph is
   * drawn.
   */
  subtitle?: ReactNode;
  actions: ReactNode;
  error: string;
  children: ReactNode;
}

export function ActivityPanel({
  testid,
  label,
  title,
  badge,
  subtitle,
  actions,
  error,
  children,
}: ActivityPanelProps) {
  // The section itself scrolls, and the header sticks to its top, so the actions and the error
  // stay in view however long the content is. StayingMessages is rendered even without an error;
  // only the line inside it comes and goes.
  return (
    <section
      aria-label={label}
      data-testid={testid}
      className="flex h-full min-h-none min-w-none flex-1 flex-col overflow-y-auto"
    >
      <header className="sticky top-0 z-10 flex flex-wrap items-center gap-x-panel gap-y-item-gap border-border-subtle border-b bg-background px-layout-pad py-card-gap">
        <div className="flex min-w-preset flex-1 flex-col gap-micro">
          <div className="flex min-w-none items-center gap-item-gap">
            <h2 className="min-w-none break-words font-semibold text-base">{title}</h2>
            {badge}
          </div>
          {subtitle && <p className="truncate text-muted-foreground text-xs">{subtitle}</p>}
        </div>
        <div className="flex items-center gap-item-gap">{actions}</div>
        <StayingMessages>{error && <ErrorLine>{error}</ErrorLine>}</StayingMessages>
      </header>
      <div className="flex flex-col gap-section px-layout-pad py-panel">{children}</div>
    </section>
  );
}

/**
 * The switch is controlled: it shows isOn, so a toggle is visible only once the caller passes the
 * new value.
 */
interface PanelSwitchProps {
  text: string;
  label: string;
  testid: string;
  isOn: boolean;
  disabled: boolean;
  /**
   * The result is typed as unknown because it isn't used, so an async function fits as well. A
   * failure in it has to be handled by the caller.
   */
  onToggle(isOn: boolean): unknown;
}

/**
 * The text stands beside the switch, but aria-label takes precedence as its accessible name, so
 * label has to make sense without the text.
 */
export function PanelSwitch({ text, label, testid, isOn, disabled, onToggle }: PanelSwitchProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control
    <label className="flex items-center gap-item-gap-sm text-muted-foreground text-xs">
      {text}
      <Switch
        size="sm"
        aria-label={label}
        testid={testid}
        checked={isOn}
        disabled={disabled}
        onCheckedChange={onToggle}
      />
    </label>
  );
}

interface LogProps {
  heading: string;
  refreshText: string;
  loadingText: string;
  emptyText: string;
  testid: string;
  /**
   * True during a refresh too. The button is then disabled, which prevents a second click, while
   * the entries already there stay visible.
   */
  isLoading: boolean;
  error: string;
  onRefresh(): void;
  /** An element for each entry. */
  children: ReactNode[];
}

/** A list of what happened, the latest first. */
export function ActivityLog({
  heading,
  refreshText,
  loadingText,
  emptyText,
  testid,
  isLoading,
  error,
  onRefresh,
  children,
}: LogProps) {
  // While loading, the same place in the button holds a spinning icon, and the text beside it
  // changes too.
  const Icon = isLoading ? LoaderCircle : RotateCw;
  // The empty text needs all three: no entries, no loading and no error. After a failed first load
  // only the error shows, for nothing is known about the entries. The list stays in the document
  // when empty and is hidden by CSS, so its border doesn't show as a stray line.
  return (
    <section className="flex flex-col gap-item-gap">
      <div className="flex items-center justify-between">
        <h3 className="font-semibold text-sm">{heading}</h3>
        <Button variant="ghost" size="xs" disabled={isLoading} onClick={onRefresh}>
          <Icon aria-hidden className={mergeClasses(isLoading && 'animate-spin')} />
          {isLoading ? loadingText : refreshText}
        </Button>
      </div>
      {error && <ErrorLine>{error}</ErrorLine>}
      <ol
        data-testid={testid}
        aria-busy={isLoading}
        className="divide-y divide-border-subtle rounded-xl border border-border-subtle bg-card shadow-sm empty:hidden"
      >
        {children}
      </ol>
      {children.length === 0 && !isLoading && !error && (
        <p className="rounded-xl border border-border border-dashed py-section text-center text-muted-foreground text-xs">
          {emptyText}
        </p>
      )}
    </section>
  );
}

/**
 * Renders a list item, so it belongs directly in the list of ActivityLog, whose dividers are drawn
 * between its children.
 */
export const LogEntry = ({ children }: { children: ReactNode }) => (
  <li className="flex flex-col items-start gap-item-gap-sm px-panel py-card-compact text-sm">{children}</li>
);

export function TraceLink({ onClick, children }: { onClick(): void; children: ReactNode }) {
  return (
    <Button variant="link" size="xs" className="h-auto px-none text-primary" onClick={onClick}>
      {children}
    </Button>
  );
}

interface FactProps {
  label: string;
  children: ReactNode;
}

/**
 * Renders a term with its description, so the caller has to put it inside a dl element. The label
 * column is 112 pixels wide, which lines up the values of facts placed below each other.
 */
export const Fact = ({ label, children }: FactProps) => (
  <div className="grid grid-cols-[112px_1fr] items-start gap-panel text-sm">
    <dt className="text-muted-foreground text-xs leading-5">{label}</dt>
    <dd className="min-w-none select-text break-words">{children}</dd>
  </div>
);
