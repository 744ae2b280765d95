/*
 * Draws a small fixed label in windows whose environment has isSit set, and nothing in others. The
 * flag is read from a store, so the badge follows a change of it. The translated text serves only
 * as the tooltip, while the label itself is the same in each language.
 */
import { useStore } from '@nanostores/react';
import { useShellTexts } from '../navigation/shell_texts';
import { appEnvironment } from './app_environment';

/** Marks windows of a test build. */
export function EnvBadge() {
  const texts = useShellTexts();
  const { isSit } = useStore(appEnvironment);
  // Returns after both hooks, which have to run even when nothing is drawn.
  if (!isSit) return null;
  return (
    <span
      data-testid="env-badge-sit"
      data-desktop-no-drag
      title={texts.testEnvironment}
      className="inline-flex shrink-0 select-none items-center gap-stack whitespace-nowrap rounded-full border border-border-subtle px-card-pad-sm py-micro font-mono font-semibold text-2xs text-muted-foreground"
    >
      <svg
        data-testid="env-badge-icon"
        aria-hidden="true"
        viewBox="0 0 12 12"
        fill="none"
        stroke="currentColor"
        className="size-icon-2xs"
      >
        <rect x="1" y="1.5" width="10" height="4" rx="1" />
        <rect x="1" y="6.5" width="10" height="4" rx="1" />
        <path strokeLinecap="round" d="M3 3.5h.01M3 8.5h.01" />
      </svg>
      SIT
    </span>
  );
}
