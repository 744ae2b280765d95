import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ApprovalDecision } from '../../../shared/api/sessions/types';
import { scrollContainerOf } from '../../design/scroll_container';
import { submitApprovalDecision } from '../approvals/approval_decisions';
import type { MessageHandlers } from '../messages/message_props';

/** Decisions of the user that show before the daemon has confirmed them. */
export function useApprovalDecisions(): [
  decisions: readonly ApprovalDecision[],
  decide: (decision: ApprovalDecision) => Promise<void>,
] {
  const [decisions, setDecisions] = useState<readonly ApprovalDecision[]>([]);
  const decide = async (decision: ApprovalDecision) => {
    setDecisions((known) => [...known, decision]);
    try {
      await submitApprovalDecision(decision);
    } catch (error) {
      setDecisions((known) => known.filter((other) => other !== decision));
      throw error;
    }
  };
  return [decisions, decide];
}

/** Screens make their functions anew with each drawing; the messages need not be drawn anew for that. */
export function useStableHandlers(
  handlers: Required<Pick<MessageHandlers, 'onApprovalDecision'>> & MessageHandlers,
) {
  const latest = useRef(handlers);
  useLayoutEffect(() => {
    latest.current = handlers;
  });
  const canRetry = handlers.onRetryUserMessage !== undefined;
  const hasModelSettings = handlers.onOpenModelSettings !== undefined;
  return useMemo<MessageHandlers>(
    () => ({
      onApprovalDecision: (decision) => latest.current.onApprovalDecision(decision),
      onOpenAddProject: () => latest.current.onOpenAddProject?.(),
      ...(canRetry && { onRetryUserMessage: (message) => latest.current.onRetryUserMessage?.(message) }),
      ...(hasModelSettings && {
        onOpenModelSettings: (code, message) => latest.current.onOpenModelSettings?.(code, message),
      }),
    }),
    [canRetry, hasModelSettings],
  );
}

/** The element in which the list scrolls: the one that the screen names, else the nearest one around the list. */
export function useScrollContainer(
  named: HTMLElement | null | undefined,
): [container: HTMLElement | null, list: (element: HTMLElement | null) => void] {
  const [found, setFound] = useState<HTMLElement | null>(null);
  const [list] = useState(() => (element: HTMLElement | null) => {
    setFound(element && scrollContainerOf(element));
  });
  return [named ?? found, list];
}
