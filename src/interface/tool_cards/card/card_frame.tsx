/*
 * Lays out the frame that tool cards share: what the call made above, the row with its folding
 * details in the middle, the browser view and the goal below. What to draw comes from
 * getToolCallFacts, while the wrapping card hands in a ref to the outer element, the wish to open
 * by itself and a function that draws the details. Two kept flags under the call's id hold whether
 * the card is open and whether the user decided that. Changes by the user go through the scroll
 * anchor, while opening by itself happens during rendering.
 */
import { useStore } from '@nanostores/react';
import type { ComponentType, ReactNode, RefObject } from 'react';
import type { RendererTarget } from '../../../shared/api/window_records';
import { limitText } from '../../../shared/limited_text';
import { Collapsible, CollapsibleContent } from '../../design/collapsible/collapsible';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import { mergeClasses } from '../../design/merge_classes';
import { ScrollBox } from '../../design/scroll_box';
import { describeInternalIdentifier } from '../../messages/names/internal_identifiers';
import { readTerminalText } from '../../messages/terminal_text';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { previewSlot } from '../../rich_content/entities/preview_host';
import { rendererCatalog, resolveRenderer } from '../../stores/renderer_catalog';
import { useMessages } from '../../texts/message_formatter';
import { BrowserViewport } from './browser_viewport';
import { isBusyCall } from './call_execution';
import type { ProviderDisplayNames } from './row_badges';
import { getToolCallFacts } from './tool_call_facts';
import { ToolCardRow } from './tool_card_row';

type ToolResourceComponent = ComponentType<{ href: string; intent: 'inline'; sessionId?: string }>;

export interface ToolCallCardProps {
  toolPart: ToolUiPart;
  /**
   * CardFrame does not read this; the card around it turns it into `opensItself`.
   */
  defaultOpen?: boolean;
  providerDisplayNames?: ProviderDisplayNames;
  /** The member of a project group that made the call. */
  memberPrefix?: string;
  /** The conversation's; wins over the call's own. */
  sessionId?: string;
  /** Draws a resource; preferred over `resourceComponent`. */
  resourceSnippet?: (address: string) => ReactNode;
  /**
   * Gets the session id along with the address, which the snippet does not.
   */
  resourceComponent?: ToolResourceComponent;
  className?: string;
}

interface CardFrameProps extends ToolCallCardProps {
  /**
   * Owned by the wrapping card, since a plain card anchors its own input toggle to the same
   * element.
   */
  cardRef: RefObject<HTMLDivElement | null>;
  /** Opens the card until the user decides. */
  opensItself: boolean;
  /**
   * False for shell calls, whose details are a terminal of their own.
   */
  showsPreview: boolean;
  /** Drawn only while the card is open. */
  renderDetails: () => ReactNode;
}

/**
 * Counts the text after readTerminalText has gone over it, so the cut cannot fall inside a raw
 * control sequence.
 */
const MAX_PREVIEW = 8192;

/** The line of a call, its details, and what the call made around them. */
export function CardFrame({ toolPart: part, cardRef, opensItself, showsPreview, ...props }: CardFrameProps) {
  // The same fallback as the React key in ToolCallCard and the `input:` flag; all three have to
  // agree on which call this is.
  const callId = part.toolCallId || part.id;
  const [isOpen, setOpen] = useKeptFlag(`call:${callId}`, opensItself);
  const [isUsersChoice, setUsersChoice] = useKeptFlag(`chosen:${callId}`, false);
  // Covers a call that begins to run after its card was first drawn, when the starting value of
  // the flag no longer helps. It runs during rendering, so the condition has to turn false once
  // the flag is set, or rendering would not settle. Nothing here closes the card again when
  // `opensItself` falls back to false.
  if (opensItself && !isOpen && !isUsersChoice) setOpen(true);

  const { status, execution, producedUri, drivesBuiltInBrowser, goal } = getToolCallFacts(part);
  const { isInteractive, preview, artifacts } = execution;
  const sessionId = props.sessionId || part.sessionId;
  const changeOpen = (open: boolean) =>
    toggleWithScrollAnchor(cardRef.current, () => {
      // Goes together with the new open state: if the user closed a running card and only `open`
      // were stored, the check during rendering would open it again at once.
      setUsersChoice(true);
      setOpen(open);
    });
  // The snippet wins whatever it returns, even null. With neither a snippet nor a component, the
  // result is undefined and React draws nothing.
  const drawResource = (address: string) => {
    if (props.resourceSnippet) return props.resourceSnippet(address);
    const Resource = props.resourceComponent;
    return Resource && <Resource href={address} intent="inline" sessionId={sessionId} />;
  };
  // The order here is the order on screen. A result handle shows only beside at least one
  // artifact, the browser view may hide itself when empty only once the call is no longer busy,
  // and the goal gets a `sessionId` key only when there is a session.
  return (
    <div
      ref={cardRef}
      className={mergeClasses('flex min-w-none flex-col gap-stack', props.className)}
      data-tool-status={status}
    >
      {producedUri && (
        <div className="px-control-tight" data-testid="tool-produced-resource">
          <div data-testid="tool-produced-preview" data-resource-locator={producedUri}>
            {drawResource(producedUri)}
          </div>
        </div>
      )}
      {showsPreview && isInteractive && preview && (
        <ScrollBox
          className="mx-control-tight max-h-compact-list whitespace-pre-wrap rounded-md bg-code-background px-card-pad-sm py-control-tight [overflow-wrap:anywhere]"
          data-testid="tool-execution-terminal-preview"
        >
          {limitText(readTerminalText(preview), MAX_PREVIEW)}
        </ScrollBox>
      )}
      {artifacts.length > 0 && (
        <div className="flex flex-col gap-stack px-control-tight" data-testid="tool-execution-artifacts">
          {artifacts.map((address) => (
            <div key={address}>{drawResource(address)}</div>
          ))}
          {part.executionResultHandle && <ResultHandle handle={part.executionResultHandle} />}
        </div>
      )}
      <Collapsible open={isOpen} onOpenChange={changeOpen}>
        <ToolCardRow
          part={part}
          memberPrefix={props.memberPrefix}
          providerNames={props.providerDisplayNames}
        />
        <CollapsibleContent instant className="px-control-tight pb-control-tight">
          {isOpen && props.renderDetails()}
        </CollapsibleContent>
      </Collapsible>
      {drivesBuiltInBrowser && (
        <BrowserViewport sessionId={sessionId} toolName={part.type} hideWhenEmpty={!isBusyCall(part)} />
      )}
      {goal && <GoalBlock target={sessionId ? { ...goal, sessionId } : goal} />}
    </div>
  );
}

/**
 * The visible text is the described form of the handle; the full one stays in the tooltip and the
 * data attribute.
 */
function ResultHandle({ handle }: { handle: string }) {
  const translate = useMessages();
  return (
    <span
      className="text-2xs text-muted-foreground"
      title={handle}
      data-testid="tool-execution-result-handle"
      data-execution-result-handle={handle}
    >
      {translate('chat.executionResultHandle')} {describeInternalIdentifier(handle)}
    </span>
  );
}

/** Only where an extension shows goals: without one, the card says all there is. */
function GoalBlock({ target }: { target: RendererTarget }) {
  // Empty until something fills the slot, and then the block draws nothing. Both stores are read
  // before that check, since hooks have to run in the same order each time.
  const Preview = useStore(previewSlot);
  // The value is dropped on purpose: the subscription redraws the block when the catalog changes,
  // so that resolveRenderer is asked again.
  useStore(rendererCatalog);
  return (
    Preview &&
    resolveRenderer(target, 'message-block') && (
      <div data-testid="tool-goal-message-block">
        <Preview placement="message-block" target={target} />
      </div>
    )
  );
}
