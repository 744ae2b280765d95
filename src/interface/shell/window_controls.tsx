/*
 * Draws the back and forward buttons from the `navigationHistory` store, so that each is disabled
 * while there is no step to take in its direction.
 */
import { useStore } from '@nanostores/react';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { IconButton } from '../design/icon_button';
import { goBack, goForward, navigationHistory } from './navigation_history';
import { useShellTexts } from './shell_texts';

export function WindowControls() {
  const texts = useShellTexts();
  const { canGoBack, canGoForward } = useStore(navigationHistory);
  // The attribute is one that `installWindowGestures` exempts from its double-click on the header.
  // `as const` keeps the values as literal types when they are spread.
  const common = { 'data-desktop-no-drag': true, variant: 'ghost', size: 'icon-sm' } as const;
  return (
    <div className="flex items-center">
      <IconButton
        {...common}
        testid="window-history-back"
        label={texts.back}
        tip={texts.back}
        disabled={!canGoBack}
        onClick={goBack}
      >
        <ChevronLeft aria-hidden />
      </IconButton>
      <IconButton
        {...common}
        testid="window-history-forward"
        label={texts.forward}
        tip={texts.forward}
        disabled={!canGoForward}
        onClick={goForward}
      >
        <ChevronRight aria-hidden />
      </IconButton>
    </div>
  );
}
