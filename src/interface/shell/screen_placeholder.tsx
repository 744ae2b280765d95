/*
 * Tells the user that a route has no page, under the route's own icon and title.
 */
import { ArrowLeft, Blocks } from 'lucide-react';
import { EmptyState } from '../design/empty_state';
import { PlainButton } from '../design/plain_button';
import { findRoute, routeTitleKey } from '../navigation/routes';
import { useShellTexts } from '../navigation/shell_texts';
import { useWindowMessages } from '../texts/window_messages';

interface ScreenPlaceholderProps {
  routeId: string;
  /** For a page that fills the window. */
  onBack?: () => void;
}

/** In place of a screen that isn't there. */
export function ScreenPlaceholder({ routeId, onBack }: ScreenPlaceholderProps) {
  const formatMessage = useWindowMessages();
  const texts = useShellTexts();
  // An id that findRoute doesn't know gets the Blocks icon. The back button depends on onBack
  // alone, which RoutedContent passes only for a page that fills the window; elsewhere the rail is
  // the way out.
  return (
    <EmptyState
      testid="route-placeholder"
      icon={findRoute(routeId)?.icon ?? Blocks}
      heading={formatMessage(routeTitleKey(routeId))}
      hint={texts.noSuchPage}
    >
      {onBack && (
        <PlainButton variant="outline" size="sm" onClick={onBack}>
          <ArrowLeft aria-hidden />
          {texts.back}
        </PlainButton>
      )}
    </EmptyState>
  );
}
