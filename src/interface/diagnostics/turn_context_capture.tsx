/*
 * Draws the state of the turn context store: a note while there is no snapshot, otherwise the
 * snapshot in sections for its origin, its messages by group, the tool schemas and the options. It
 * loads nothing itself and redraws when the store changes. Long texts are cut until the user
 * expands them; which ones are expanded is kept in a second store under text keys, so those keys
 * must stay the same between renders and differ between texts.
 */
import { useStore } from '@nanostores/react';
import type { ReactNode } from 'react';
import { Button } from '../design/button';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import { expandedTexts, toggleExpandedText } from './debug_inspector_store';
import { groupTurnMessages, type TurnContextMessage, type TurnContextSnapshot } from './turn_context';
import { type TurnContextReason, turnContextState } from './turn_context_store';

/**
 * Counted in UTF-16 units. A text of exactly 320 is shown whole and without a button; one of 321
 * is cut and gets one.
 */
const SHORT_TEXT_LENGTH = 320;

/**
 * The Record type makes the compiler demand a text for a reason that is added to the union.
 */
const reasonTexts: Record<TurnContextReason, MessageKey> = {
  'desktop-bridge-absent': 'debugMode.unavailableBridge',
  'ipc-contract-pending': 'debugMode.unavailableContract',
  'no-session': 'debugMode.noSession',
  'no-capture': 'debugMode.empty',
};

function Note({ testId, children }: { testId?: string; children: ReactNode }) {
  return (
    <p data-testid={testId} className="text-muted-foreground text-xs">
      {children}
    </p>
  );
}

/**
 * `textKey` ties the text to its expanded state. Two texts with one key would open and close
 * together.
 */
function LongText({ textKey, text }: { textKey: string; text: string }) {
  const formatMessage = useMessages();
  // Read from a store rather than local state, so the choice does not depend on this component
  // staying mounted.
  const expanded = useStore(expandedTexts).has(textKey);
  // Comes after both hooks, because React needs the same hooks in every render, even when a text
  // turns empty.
  if (text === '') return <Note>{formatMessage('debugMode.noContent')}</Note>;
  return (
    <div>
      <pre className="wrap-anywhere max-h-settings-list overflow-auto whitespace-pre-wrap rounded-md bg-code-background px-badge-inset py-item-gap font-mono text-xs">
        {expanded ? text : text.slice(0, SHORT_TEXT_LENGTH)}
      </pre>
      {text.length > SHORT_TEXT_LENGTH && (
        <Button
          variant="link"
          size="xs"
          data-desktop-no-drag
          aria-expanded={expanded}
          onClick={() => toggleExpandedText(textKey)}
        >
          {formatMessage(expanded ? 'debugMode.collapse' : 'debugMode.expand')}
        </Button>
      )}
    </div>
  );
}

/**
 * `heading` arrives already formatted, since some sections append a count to it.
 */
interface SectionProps {
  testId: string;
  heading: string;
  children: ReactNode;
}

function Section({ testId, heading, children }: SectionProps) {
  return (
    <section data-testid={testId} className="space-y-item-gap">
      <h3 className="font-semibold text-sm">{heading}</h3>
      {children}
    </section>
  );
}

function Card({ testId, children }: { testId?: string; children: ReactNode }) {
  return (
    <article
      data-testid={testId}
      className="space-y-item-gap rounded-lg border border-border-subtle bg-card p-card-compact"
    >
      {children}
    </article>
  );
}

/**
 * Sets up the two columns that its rows share: the first is as wide as the longest name, the
 * second takes the rest.
 */
function Rows({ children }: { children: ReactNode }) {
  return (
    <dl className="grid grid-cols-[max-content_1fr] gap-x-panel gap-y-stack rounded-lg border border-border-subtle bg-card p-card-compact text-xs">
      {children}
    </dl>
  );
}

/**
 * Has to be a direct child of `Rows`: it spans both columns and takes them over by subgrid, which
 * lines up the values of all rows. Outside that grid the alignment is lost.
 */
function Row({ testId, name, value }: { testId: string; name: string; value: string }) {
  return (
    <div data-testid={testId} className="col-span-2 grid grid-cols-subgrid">
      <dt className="text-muted-foreground">{name}</dt>
      <dd className="wrap-anywhere font-mono">{value}</dd>
    </div>
  );
}

/**
 * Name and call id are tested against null, so an empty text still gets its element. The content
 * is drawn even when empty, as a note, which is what a message that consists of tool calls shows
 * above them.
 */
function MessageCard({ message }: { message: TurnContextMessage }) {
  const formatMessage = useMessages();
  return (
    <Card>
      <header className="flex flex-wrap items-baseline gap-item-gap text-xs">
        <span className="rounded-sm bg-muted px-control-tight font-mono">{message.role}</span>
        {message.toolName !== null && <span className="wrap-anywhere font-mono">{message.toolName}</span>}
        {message.toolCallId !== null && (
          <span className="wrap-anywhere text-muted-foreground">
            {`${formatMessage('debugMode.toolCallId')}: ${message.toolCallId}`}
          </span>
        )}
      </header>
      <LongText textKey={`${message.key}-content`} text={message.content} />
      {message.toolCalls.length > 0 && (
        <h4 className="font-medium text-muted-foreground text-xs">{formatMessage('debugMode.toolCalls')}</h4>
      )}
      {message.toolCalls.map((call, index) => {
        // Built from the index because a call's id can be null. The first call of message `TOOL-3`
        // gets `TOOL-3-call-0`, which cannot collide with `TOOL-3-content` for the message's own
        // text. It serves both React and the expanded state.
        const key = `${message.key}-call-${index}`;
        return (
          <div key={key} className="space-y-stack">
            <p className="wrap-anywhere font-mono text-xs">{call.name}</p>
            <LongText textKey={key} text={call.argumentsJson} />
          </div>
        );
      })}
    </Card>
  );
}

const localTime = (text: string) => {
  // A text that is no date gives an invalid Date, whose time is NaN. The daemon's own text is then
  // shown, where `toLocaleString` would print `Invalid Date`.
  const time = new Date(text);
  return Number.isNaN(time.getTime()) ? text : time.toLocaleString();
};

/**
 * Expects an already redacted snapshot and prints its texts as they are.
 */
function Snapshot({ snapshot }: { snapshot: TurnContextSnapshot }) {
  const formatMessage = useMessages();
  const { toolSchemas, options, capturedAt } = snapshot;
  // Grouped anew in each render; the groups together hold every message once, so the three counts
  // in the headings add up to the length of the list.
  const { instructions, conversation, toolResults } = groupTurnMessages(snapshot.messages);

  // A null value is shown as a dash, so a missing member keeps its row. Step 0 becomes the text
  // `0` and is not taken for missing, since `?.` and `??` react to null and not to zero. An empty
  // text stays empty.
  const meta: [caption: MessageKey, value: string | null][] = [
    ['debugMode.sessionId', snapshot.sessionId],
    ['debugMode.turnId', snapshot.turnId],
    ['debugMode.stepIndex', snapshot.stepIndex?.toString() ?? null],
    ['debugMode.status', snapshot.turnStatus],
    ['debugMode.provider', snapshot.providerName],
    ['debugMode.model', snapshot.modelId],
    ['debugMode.protocol', snapshot.protocol],
    ['debugMode.capturedAt', capturedAt === null ? null : localTime(capturedAt)],
  ];
  // In each entry: the end of the test id, the heading, the messages and the note for an empty
  // group. `as const` keeps the captions as literal types, which `formatMessage` can check as
  // message keys; plain strings would widen.
  const messageSections = [
    ['instructions', 'debugMode.sectionInstructions', instructions, 'debugMode.noInstructions'],
    ['messages', 'debugMode.sectionMessages', conversation, 'debugMode.noMessages'],
    ['tool-results', 'debugMode.sectionToolResults', toolResults, 'debugMode.noToolResults'],
  ] as const;

  return (
    <>
      <Section testId="debug-mode-snapshot-meta" heading={formatMessage('debugMode.snapshotMeta')}>
        <Rows>
          {meta.map(([caption, value]) => (
            <Row
              key={caption}
              testId={`debug-mode-meta-${caption}`}
              name={formatMessage(caption)}
              value={value ?? '—'}
            />
          ))}
        </Rows>
        {snapshot.truncated && (
          <p data-testid="debug-mode-truncated" className="text-warning-foreground-aa text-xs">
            {formatMessage('debugMode.snapshotTruncated')}
          </p>
        )}
      </Section>

      {messageSections.map(([name, heading, messages, emptyText]) => (
        <Section
          key={name}
          testId={`debug-mode-section-${name}`}
          heading={`${formatMessage(heading)} (${messages.length})`}
        >
          {messages.length === 0 && <Note>{formatMessage(emptyText)}</Note>}
          {messages.map((message, index) => (
            <MessageCard key={`${index}-${message.key}`} message={message} />
          ))}
        </Section>
      ))}

      <Section
        testId="debug-mode-section-tool-schemas"
        heading={`${formatMessage('debugMode.sectionToolSchemas')} (${toolSchemas.length})`}
      >
        {toolSchemas.length === 0 && <Note>{formatMessage('debugMode.noToolSchemas')}</Note>}
        {toolSchemas.map((schema, index) => (
          <Card key={`${index}-${schema.name}`} testId="debug-mode-tool-schema">
            <h4 className="wrap-anywhere font-mono text-xs">{schema.name}</h4>
            <LongText textKey={`schema-${index}-description`} text={schema.description} />
            <LongText textKey={`schema-${index}-params`} text={schema.parametersJsonSchema} />
          </Card>
        ))}
      </Section>

      <Section testId="debug-mode-section-options" heading={formatMessage('debugMode.sectionOptions')}>
        {options.length === 0 ? (
          <Note>{formatMessage('debugMode.noOptions')}</Note>
        ) : (
          <Rows>
            {options.map(({ label, value }) => (
              <Row key={label} testId="debug-mode-option" name={label} value={value} />
            ))}
          </Rows>
        )}
      </Section>
    </>
  );
}

/** The last call of a model, or why there is none to show. */
export function TurnContextCapture() {
  const formatMessage = useMessages();
  const { status, reason, errorText, snapshot } = useStore(turnContextState);
  // Comes first, so `ready` needs no case below. A new load clears the snapshot in the store, so
  // the loading note replaces the old one instead of standing beside it.
  if (snapshot) return <Snapshot snapshot={snapshot} />;
  switch (status) {
    case 'loading':
      return <Note>{formatMessage('debugMode.loading')}</Note>;
    case 'empty':
    case 'unavailable':
      // The store gives a reason with both of these states; the fallback satisfies the type, which
      // allows null.
      return (
        <Note testId={`debug-mode-${status}`}>{formatMessage(reasonTexts[reason ?? 'no-capture'])}</Note>
      );
    // The error text was redacted when the store took it in, so it can be put into the message
    // unchanged.
    case 'error':
      return (
        <Note testId="debug-mode-error">
          {formatMessage('debugMode.error', { message: errorText ?? '' })}
        </Note>
      );
    // Reached for `idle`, before the first load and after a reset.
    default:
      return <Note>{formatMessage('debugMode.idle')}</Note>;
  }
}
