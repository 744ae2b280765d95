/*
 * Draws the warning above the toolbar when no model could answer, with up to two buttons: one to
 * the settings, one back to the default model. The problem picks the text and the test ids. The
 * host prop only decides which buttons are there; their clicks fetch the callback from
 * composer.host().
 */
import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useMessages } from '../../texts/message_formatter';
import type { ChatComposerProps } from '../chat_composer_props';
import type { Composer } from '../composer';
import type { ModelProblem } from '../sending/model_availability';

/**
 * The explicit type keeps a click from submitting a form that may surround the composer.
 */
function NoticeButton({
  testId,
  onClick,
  children,
}: {
  testId: string;
  onClick(): void;
  children: ReactNode;
}) {
  return (
    <button
      type="button"
      data-testid={testId}
      onClick={onClick}
      className="shrink-0 rounded-sm font-medium underline underline-offset-2 outline-none hover:no-underline focus-visible:ring-2 focus-visible:ring-ring"
    >
      {children}
    </button>
  );
}

interface ModelNoticeProps {
  problem: ModelProblem;
  host: ChatComposerProps;
  composer: Composer;
}

/** Why no model would answer, and the ways out. */
export function ModelNotice({ problem, host, composer }: ModelNoticeProps) {
  const t = useMessages();
  const { onOpenModelSettings, onSelectModel } = host;
  const hasNoModels = problem === 'noModels';
  // Without a handler the settings open through the address's hash. That path matters for
  // 'noModels', where the button is shown even if the host gave no handler.
  const openSettings = () => {
    const open = composer.host().onOpenModelSettings;
    if (open) open();
    else window.location.hash = '#settings';
  };
  // Used only when there are models; 'noModels' has a text of its own that goes before this one.
  const warningKey =
    problem === 'groupGone' ? 'chat.modelGroupPrimaryUnavailableWarning' : 'chat.modelNotConfiguredWarning';
  return (
    <div
      role="status"
      data-testid={hasNoModels ? 'composer-empty-primaries-notice' : 'model-unavailable-warning'}
      className="mx-card-pad-sm mb-card-pad-sm flex flex-wrap items-center gap-x-item-gap gap-y-stack rounded-md bg-warning-muted px-badge-inset py-control-tight text-warning-foreground-aa text-xs"
    >
      <TriangleAlert aria-hidden className="size-icon-xs shrink-0" />
      <span className="min-w-none flex-1">
        {t(hasNoModels ? 'chat.emptyPrimariesPoolNotice' : warningKey)}
      </span>
      {(hasNoModels || onOpenModelSettings) && (
        <NoticeButton
          testId={hasNoModels ? 'composer-empty-primaries-settings' : 'open-model-settings-composer'}
          onClick={openSettings}
        >
          {t('chat.goToSettings')}
        </NoticeButton>
      )}
      {!hasNoModels && onSelectModel && (
        <NoticeButton
          testId="reset-to-default-composer"
          onClick={() => {
            // The reset may solve the problem, and then this notice goes along with its focused
            // button. Focusing the draft lets the user write on.
            composer.host().onSelectModel?.({ kind: 'reset' });
            composer.draft.focus();
          }}
        >
          {t('chat.resetToDefault')}
        </NoticeButton>
      )}
    </div>
  );
}
