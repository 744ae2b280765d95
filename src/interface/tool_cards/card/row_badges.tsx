/*
 * Turns the facts of one call into the small marks on its row. RowBadges takes them from
 * getToolCallFacts and draws them in a fixed order, leaving out those that are empty. Tables
 * further down map each verdict, execution status and validation result to a message key or a
 * badge colour, and the translate function is handed to the helpers so that they need no hook of
 * their own.
 */
import { Check } from 'lucide-react';
import { Badge, type BadgeProps } from '../../design/badge';
import { mergeClasses } from '../../design/merge_classes';
import { describeInternalIdentifier } from '../../messages/names/internal_identifiers';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { useInLocale } from '../../texts/bilingual_text';
import { type FormatMessage, useMessages } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import { JumpChip } from './jump_chip';
import { type Attribution, getToolCallFacts, type Verdict } from './tool_call_facts';

/** By provider key. */
export type ProviderDisplayNames = Readonly<Record<string, string>>;

/**
 * `className` is taken out of the rest so that it joins the base classes; left in the spread, it
 * would replace them.
 */
const RowBadge = ({ className, ...rest }: BadgeProps) => (
  <Badge size="2xs" className={mergeClasses('shrink-0 border-none py-none', className)} {...rest} />
);

/** The first to get shorter on a narrow line. */
const givesWay = 'block min-w-none shrink-10 truncate';

/** The facts about a call beside its summary; most calls have none of them. */
export function RowBadges({
  part,
  providerNames,
}: {
  part: ToolUiPart;
  providerNames?: ProviderDisplayNames;
}) {
  const inLocale = useInLocale();
  const translate = useMessages();
  const { attribution, verdict, execution } = getToolCallFacts(part);
  // This `status` is the word of the execution, such as `queued`; the card's own status is another
  // fact of the same name, one level up.
  const { taskId, status, isInteractive, validation, progress } = execution;
  // Only the face of the chip is shortened. Opening, the spoken label and the data attribute use
  // the full `taskId`.
  const taskLabel = describeInternalIdentifier(taskId);
  // An attribution can exist with an empty `providerKey`, so the key is tested and not just the
  // record.
  return (
    <>
      {attribution?.providerKey && (
        <RowBadge
          variant="secondary"
          className="block min-w-none shrink-10 truncate"
          testid="tool-serving-badge"
        >
          {attributionText(attribution, providerNames, translate)}
        </RowBadge>
      )}
      {verdict && <VerdictBadge verdict={verdict} translate={translate} />}
      {taskId && (
        <JumpChip
          kind="execution-task"
          entityId={taskId}
          className="shrink-0"
          aria-label={inLocale({
            zh: `查看执行 ${taskId} ${taskLabel}`,
            en: `Show execution ${taskId} ${taskLabel}`,
          })}
          data-testid="tool-execution-task-chip"
          data-execution-id={taskId}
        >
          {taskLabel}
        </JumpChip>
      )}
      {status && <StatusBadge status={status} errorText={part.errorText} translate={translate} />}
      {isInteractive && (
        <RowBadge variant="secondary" className={givesWay} testid="tool-execution-mode">
          {translate('chat.executionInteractive')}
        </RowBadge>
      )}
      {validation && (
        <RowBadge
          variant={validationVariants[validation.status]}
          title={validation.message ?? undefined}
          testid="tool-execution-validation"
        >
          {translate(validationKeys[validation.status])}
        </RowBadge>
      )}
      {progress && (
        <span className="truncate text-2xs text-muted-foreground" data-testid="tool-execution-progress">
          {translate('chat.executionProgress')} {progress}
        </span>
      )}
    </>
  );
}

/**
 * Expects a provider key that is not empty; RowBadges checks that before it calls.
 */
function attributionText(
  { providerKey, isChosenByAgent }: Attribution,
  names: ProviderDisplayNames = {},
  translate: FormatMessage,
): string {
  // Looks at own keys only, because a provider key such as `toString` would otherwise find a
  // function on the prototype. With names `{ p1: 'North' }`, `p1` reads as North, while `p2` has
  // no entry and shows as `p2`.
  const provider = Object.hasOwn(names, providerKey) ? (names[providerKey] ?? '') : providerKey;
  return translate(isChosenByAgent ? 'chat.toolAttributionAgent' : 'chat.toolAttributionRoute', { provider });
}

/**
 * Typed by Verdict, so a new verdict does not compile until it has a message and a colour here.
 */
const verdictBadges: Record<Verdict, { message: MessageKey; variant: BadgeProps['variant'] }> = {
  accepted: { message: 'chat.verdictAccepted', variant: 'success' },
  held: { message: 'chat.verdictHeld', variant: 'warning' },
  discarded: { message: 'chat.verdictDiscarded', variant: 'destructive' },
};

/**
 * Takes a verdict already brought to one of the three known words, so the lookup cannot miss.
 */
function VerdictBadge({ verdict, translate }: { verdict: Verdict; translate: FormatMessage }) {
  const { message, variant } = verdictBadges[verdict];
  return (
    <RowBadge variant={variant} testid="proposal-verdict-badge">
      {translate(message)}
    </RowBadge>
  );
}

/**
 * Keyed by plain string because the status is an open set: a word without an entry is legal and
 * handled in StatusBadge.
 */
const statusKeys: ReadonlyMap<string, MessageKey> = new Map([
  ['queued', 'chat.executionQueued'],
  ['starting', 'chat.executionStarting'],
  ['running', 'chat.executionRunning'],
  ['awaiting_input', 'chat.executionAwaitingInput'],
  ['validating', 'chat.executionValidating'],
  ['completed', 'chat.executionCompleted'],
  ['failed', 'chat.executionFailed'],
  ['unknown', 'chat.executionUnknown'],
]);

interface StatusBadgeProps {
  status: string;
  errorText?: string;
  translate: FormatMessage;
}

function StatusBadge({ status, errorText, translate }: StatusBadgeProps) {
  const key = statusKeys.get(status);
  // A status without an entry is shown as it came: `paused` would read `paused`.
  const label = key ? translate(key) : status;
  // Shared by the check mark and the badge, so both are found by the same attributes. The label
  // matters most for the check mark, which has no text.
  const marks = {
    'data-testid': 'tool-execution-status',
    'data-execution-status': status,
    'aria-label': label,
  };
  // The usual good end takes the least room: an icon alone, without the error text.
  if (status === 'completed') {
    return (
      <span role="img" title={label} className="shrink-0 text-success" {...marks}>
        <Check aria-hidden className="size-icon-2xs" />
      </span>
    );
  }
  const variant = { failed: 'destructive', awaiting_input: 'warning' } as const;
  // TypeScript carries this test over to `variant[status]` and narrows the string to the two keys.
  // That works only while `status` is never reassigned.
  const isMarked = status === 'failed' || status === 'awaiting_input';
  return (
    <RowBadge variant={isMarked ? variant[status] : 'secondary'} title={errorText} {...marks}>
      {label}
    </RowBadge>
  );
}

/**
 * `pending` uses the message of the `validating` status, so the two badges read alike when both
 * show. The literal types let translate accept the values as message keys.
 */
const validationKeys = {
  passed: 'chat.executionValidationPassed',
  failed: 'chat.executionValidationFailed',
  pending: 'chat.executionValidating',
} as const;
const validationVariants = { passed: 'success', failed: 'destructive', pending: 'secondary' } as const;
