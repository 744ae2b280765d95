import { ArrowLeft, Blocks } from 'lucide-react';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { findRoute, routeTitleKey } from '../navigation/routes';
import { useShellTexts } from '../navigation/shell_texts';
import { useMessages } from '../texts/message_formatter';

interface ScreenPlaceholderProps {
  routeId: string;
  /** For a page that fills the window. */
  onBack?: () => void;
}

/** In place of a screen that isn't there. */
export function ScreenPlaceholder({ routeId, onBack }: ScreenPlaceholderProps) {
  const formatMessage = useMessages();
  const texts = useShellTexts();
  return (
    <EmptyState
      testid="route-placeholder"
      icon={findRoute(routeId)?.icon ?? Blocks}
      heading={formatMessage(routeTitleKey(routeId))}
      hint={texts.noSuchPage}
    >
      {onBack && (
        <Button variant="outline" size="sm" onClick={onBack}>
          <ArrowLeft aria-hidden />
          {texts.back}
        </Button>
      )}
    </EmptyState>
  );
}
