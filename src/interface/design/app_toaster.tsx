/*
 * Draws the toast list with the page's theme, language and header height filled in, so that
 * callers choose at most a position and a theme.
 */
import { CircleCheck, CircleX, Info, TriangleAlert } from 'lucide-react';
import { Toaster, type ToasterProps } from 'sonner';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import { useDocumentTheme } from './document_theme';
import { TOASTS_TOP } from './toasts_place';

/**
 * Made once, outside the component, so each render passes the same elements. They are hidden from
 * screen readers.
 */
const icons = {
  success: <CircleCheck aria-hidden />,
  error: <CircleX aria-hidden />,
  info: <Info aria-hidden />,
  warning: <TriangleAlert aria-hidden />,
};

/** The window's one list of toasts; its looks are in toasts.css. Without `theme` it follows the page. */
export function AppToaster({ position = 'top-center', theme }: Pick<ToasterProps, 'position' | 'theme'>) {
  const formatMessage = useMessages();
  const inLocale = useInLocale();
  const pageTheme = useDocumentTheme();
  // The list starts 8px below the length in the TOASTS_TOP property, or below the header's height
  // where that is unset.
  return (
    <Toaster
      className="toaster group"
      position={position}
      theme={theme ?? pageTheme}
      closeButton
      richColors
      icons={icons}
      containerAriaLabel={inLocale({ zh: '通知', en: 'Notifications' })}
      offset={{ top: `calc(var(${TOASTS_TOP}, var(--spacing-header-h)) + 8px)` }}
      toastOptions={{ closeButtonAriaLabel: formatMessage('common.close') }}
    />
  );
}
