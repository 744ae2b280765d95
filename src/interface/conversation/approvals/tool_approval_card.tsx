/*
 * Shows a tool call that waits for the user's word, and passes that word on. What the card looks
 * like follows from the part; `submitted` only covers the time until `onDecision` settles. While
 * the call is pending, the details stand open above the buttons. Afterwards the buttons are gone
 * and the heading becomes a trigger that unfolds the same details together with the outcome.
 */
import { ChevronDown, FolderPlus, ShieldAlert, ShieldCheck, ShieldX } from 'lucide-react';
import { type MouseEvent, useMemo, useRef, useState } from 'react';
import type { ApprovalDecision } from '../../../shared/api/sessions/types';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import { keepFocusPlace } from '../../design/focus_place';
import { mergeClasses } from '../../design/merge_classes';
import { toastError } from '../../design/notify';
import { useReadingTime } from '../../design/reading_time';
import { ScrollBox } from '../../design/scroll_box';
import { describeInternalIdentifier } from '../../messages/names/internal_identifiers';
import { toolDisplayName } from '../../messages/names/tool_names';
import type { ToolApprovalPart } from '../../messages/records/chat_message';
import { ShownText } from '../../rich_content/shown_text';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { foldBlankLines, showName } from '../../texts/visible_controls';
import { ToolDiffView } from '../../tool_cards/diff/tool_diff_view';
import { describeApprovalTarget } from './approval_target';
import { approvalStateOf, describeCall, makeApprovalDecision, messengerOf } from './approval_view';

interface ToolApprovalCardProps {
  part: ToolApprovalPart;
  /** Applies and sends the user's decision; a rejection is shown. */
  onDecision?(decision: ApprovalDecision): unknown;
  /**
   * Called only for a call named `request_add_project`, by the extra button that such a card gets.
   */
  onOpenAddProject?(): void;
}

/**
 * Has an entry for every state that `approvalStateOf` can return, so a new state needs one here.
 * Denied and ended share an icon and differ in colour and label.
 */
const looks = {
  pending: { Icon: ShieldAlert, variant: 'warning', label: 'chat.approvalPending' },
  approved: { Icon: ShieldCheck, variant: 'success', label: 'chat.approvalApproved' },
  denied: { Icon: ShieldX, variant: 'destructive', label: 'chat.approvalDenied' },
  ended: { Icon: ShieldX, variant: 'secondary', label: 'chat.statusStopped' },
} as const;

/**
 * There is no entry for pending, so it may be read only once the call is no longer waiting.
 */
const outcomes = {
  approved: 'chat.approvalApprovedHint',
  denied: 'chat.approvalDeniedHint',
  ended: 'chat.runStopped',
} as const;

/** Asks the user whether a tool may run. Once decided, a line remains that tells what was asked. */
export function ToolApprovalCard({ part, onDecision, onOpenAddProject }: ToolApprovalCardProps) {
  const inLocale = useInLocale();
  const translate = useMessages();
  // Serves twice: as the place that takes the focus when the buttons go, and as the anchor for
  // scrolling when the details fold.
  const card = useRef<HTMLDivElement>(null);
  // The decision under way, or null. It keeps the pressed button apart from the other one, which
  // is why it isn't a mere flag.
  const [submitted, setSubmitted] = useState<ApprovalDecision['decision'] | null>(null);
  // Whether the details of a decided call are unfolded. The key holds the part's id, so cards
  // don't share the flag, and it starts folded.
  const [isReviewed, setReviewed] = useKeptFlag(`approval:${part.id}`, false);
  const state = approvalStateOf(part);
  const isPending = state === 'pending';
  const { Icon, variant, label } = looks[state];
  const tool = toolDisplayName(part.name ?? '', translate);

  // Becomes the tooltip of the badge; without a call id there is none.
  const callTitle = part.callId && `${translate('chat.toolCallId')}: ${part.callId}`;

  // Order matters here: the decision is marked as submitted and the focus is moved before the
  // handler runs, because the handler may change the part and so remove the buttons.
  const decide = async (decision: ApprovalDecision['decision']) => {
    // A second decision while one is on its way is dropped, whichever button it comes from.
    if (submitted) return;
    setSubmitted(decision);
    // The buttons are about to go; who has pressed one in mid-sentence goes on writing.
    if (card.current?.contains(document.activeElement)) card.current.focus({ preventScroll: true });
    // A project group's card goes too, once the call runs. A second Enter must not approve the next call.
    keepFocusPlace('textarea');
    // The handler may return a promise or nothing, as `await` takes both. A failure ends here as a
    // notice and isn't thrown on to the button.
    try {
      await onDecision?.(makeApprovalDecision(part, decision));
    } catch (error) {
      toastError(error);
    }
    // Reached after success and failure alike. If the call is still pending then, the buttons can
    // be pressed again.
    setSubmitted(null);
  };
  // Used in both forms of the card: as a plain row while pending, and as the label of the trigger
  // once decided.
  const question = (
    <>
      <Icon
        aria-hidden
        className={`shrink-0 ${isPending ? 'size-icon-sm text-warning-strong' : 'size-icon-xs text-muted-foreground'}`}
      />
      <span className={mergeClasses('truncate', isPending ? 'font-medium text-sm' : 'text-muted-foreground')}>
        {translate('chat.approvalBody', { name: inLocale({ zh: `「${tool}」`, en: tool }) })}
      </span>
      <Badge variant={variant} size="2xs" className="shrink-0" title={callTitle}>
        {translate(label)}
      </Badge>
    </>
  );
  // The `tabIndex` of -1 lets `decide` focus the card without making it a tab stop. `open` ignores
  // the kept flag while the call is pending, so the details can't be folded away before the
  // decision. They are rendered only when open, which spares a folded card the work of comparing
  // texts. The key on `Decision` gives another part a fresh set of buttons and thus a fresh
  // reading time.
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no part of a form.
    <div
      ref={card}
      role="group"
      tabIndex={-1}
      aria-label={translate('chat.approvalTitle')}
      data-testid="assistant-approval-card"
      data-approval-state={state}
      data-call-id={part.callId}
      data-approval-id={part.approvalId}
      data-session-id={part.sessionId}
      className={mergeClasses(
        'rounded-lg text-xs outline-none focus-visible:ring-2 focus-visible:ring-ring',
        isPending && 'border border-warning/half bg-warning/hint px-card-compact py-badge-inset shadow-sm',
      )}
    >
      <Collapsible
        open={isPending || isReviewed}
        onOpenChange={(isOpen) => toggleWithScrollAnchor(card.current, () => setReviewed(isOpen))}
      >
        {isPending ? (
          <div className="flex items-center gap-item-gap">{question}</div>
        ) : (
          <CollapsibleTrigger
            child={({ props }) => (
              <button
                {...props}
                type="button"
                className="group flex min-h-control-sm w-full cursor-pointer items-center gap-control-tight rounded-md px-control-tight text-left outline-none transition-colors hover:bg-muted/half focus-visible:ring-2 focus-visible:ring-ring"
              >
                {question}
                <span className="flex-1" />
                <ChevronDown
                  aria-hidden
                  className="size-icon-2xs shrink-0 text-muted-foreground opacity-half transition group-hover:opacity-opaque group-data-[state=open]:rotate-180"
                />
              </button>
            )}
          />
        )}
        <CollapsibleContent instant>
          {(isPending || isReviewed) && (
            <div
              className={mergeClasses(
                'flex flex-col gap-item-gap',
                isPending ? 'pt-item-gap' : 'px-control-tight pb-item-gap pl-layout-pad',
              )}
            >
              <ApprovalDetails part={part} />
              {!isPending && <p className="text-muted-foreground">{translate(outcomes[state])}</p>}
            </div>
          )}
        </CollapsibleContent>
      </Collapsible>
      {isPending && (
        <Decision
          key={part.id}
          submitted={submitted}
          onDecide={decide}
          onOpenAddProject={part.name === 'request_add_project' ? () => onOpenAddProject?.() : undefined}
        />
      )}
    </div>
  );
}

interface DecisionProps {
  /**
   * The decision being sent, or null while the user may still choose.
   */
  submitted: ApprovalDecision['decision'] | null;
  onDecide(decision: ApprovalDecision['decision']): void;
  /** Only for a call that adds a project. */
  onOpenAddProject?(): void;
}

/**
 * The row of buttons. It keeps no decision itself: it reports a press through `onDecide` and
 * learns from `submitted` what is under way.
 */
function Decision({ submitted, onDecide, onOpenAddProject }: DecisionProps) {
  const translate = useMessages();
  // `isReadable` holds all buttons back together, while `isHasty` judges the single click. `area`
  // has to be spread on the element that holds the buttons, as the hook takes part through these
  // props.
  const { isReadable, isHasty, area } = useReadingTime();
  // The shared props of a button. `act` defaults to passing on the decision; the button for adding
  // a project replaces it to do more.
  const buttonProps = (decision: ApprovalDecision['decision'], act = () => onDecide(decision)) => ({
    size: 'xs' as const,
    disabled: submitted !== null || !isReadable,
    // A click that counts as hasty ends at the `||`, and nothing is decided.
    onClick: (event: MouseEvent) => isHasty(event) || act(),
  });
  // Only the text of the chosen decision changes. After 'denied', the deny button says that it is
  // submitting, while the approve button keeps its text and is merely disabled.
  const textOf = (decision: ApprovalDecision['decision'], text: string) =>
    submitted === decision ? translate('chat.approvalSubmitting') : text;
  return (
    <div className="flex flex-wrap items-center gap-item-gap pt-badge-inset" {...area}>
      <Button {...buttonProps('approved')} testid="approval-approve-button">
        {textOf('approved', translate('chat.approvalApprove'))}
      </Button>
      <Button {...buttonProps('denied')} variant="outline" testid="approval-deny-button">
        {textOf('denied', translate('chat.approvalDeny'))}
      </Button>
      {onOpenAddProject && (
        <Button
          {...buttonProps('approved', () => {
            // The form opens before the approval goes out. Should opening throw, the next line
            // isn't reached and nothing is approved.
            onOpenAddProject();
            onDecide('approved');
          })}
          variant="ghost"
          testid="approval-open-add-project-button"
        >
          <FolderPlus aria-hidden />
          {translate('daemonAssistant.openAddProjectForm')}
        </Button>
      )}
    </div>
  );
}

/** The details of the call: the page that it works on, its arguments, and who caused it. */
function ApprovalDetails({ part }: { part: ToolApprovalPart }) {
  // Undefined where the call names no target; the whole block of badges is then left out.
  const target = describeApprovalTarget(part);
  // Long files take a while to compare.
  const { change, remarks, text } = useMemo(() => describeCall(part), [part]);
  // Set only if the session's id marks it as coming from a messenger; otherwise no origin is
  // shown.
  const messenger = messengerOf(part);
  const inLocale = useInLocale();
  // The arguments come after the diff and its remarks and hold only what the diff doesn't show. If
  // it shows everything, `text` is empty and the box disappears. The English text of a remark can
  // serve as its key because the remarks on one change each have their own wording.
  return (
    <>
      {target && (
        <div
          className="flex flex-wrap items-center gap-x-item-gap gap-y-stack *:max-w-full *:overflow-clip"
          data-testid="approval-target-preview"
        >
          {target.reason && (
            <p className="w-full text-sm [overflow-wrap:anywhere]" data-testid="approval-target-reason">
              <ShownText text={target.reason} show={showName} />
            </p>
          )}
          {target.browserName && (
            <Badge size="2xs" variant="outline" testid="approval-target-browser">
              {showName(target.browserName)}
            </Badge>
          )}
          {target.driver && (
            <Badge size="2xs" variant="secondary" testid="approval-target-driver">
              {target.driver === 'relay' ? 'Relay' : showName(target.driver)}
            </Badge>
          )}
          {target.tabTitle && (
            <span className="max-w-full truncate" title={target.tabTitle} data-testid="approval-target-title">
              {showName(target.tabTitle)}
            </span>
          )}
          {target.tabUrl && (
            <span className="break-all text-muted-foreground" data-testid="approval-target-url">
              {showName(target.tabUrl)}
            </span>
          )}
        </div>
      )}
      {change && <ToolDiffView callId={part.callId || part.id} model={change} />}
      {remarks.map((remark) => (
        <p key={remark.en} data-testid="approval-change-remark">
          {inLocale(remark)}
        </p>
      ))}
      {text && (
        <ScrollBox className="max-h-compact-list whitespace-pre-wrap rounded-md bg-code-background px-card-pad-sm py-control-tight [overflow-wrap:anywhere]">
          <ShownText text={text} show={foldBlankLines} />
        </ScrollBox>
      )}
      {messenger && (
        <span
          className="flex items-center gap-item-gap text-muted-foreground"
          title={part.sessionId}
          data-testid="approval-session-label"
        >
          <Badge size="2xs" variant="info">
            {messenger}
          </Badge>
          {describeInternalIdentifier(part.sessionId)}
        </span>
      )}
    </>
  );
}
