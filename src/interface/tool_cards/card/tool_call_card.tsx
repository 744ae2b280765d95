/*
 * Picks the card for one tool call and fills the shared CardFrame. Shell commands get a live
 * terminal as their details, other calls their input and output.
 */
import { memo, useRef } from 'react';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import { bareToolName } from '../../messages/names/tool_names';
import { InteractiveTerminal } from '../terminal/interactive_terminal';
import { useTerminal } from '../terminal/use_terminal';
import { CardFrame, type ToolCallCardProps } from './card_frame';
import { ToolCardDetails } from './tool_card_details';

/** One tool call of an agent: a line, and what lies behind it. */
export const ToolCallCard = memo(function ToolCallCard(props: ToolCallCardProps) {
  const { type, toolCallId, id } = props.toolPart;
  const Card = bareToolName(type) === 'shell.run' ? ShellCallCard : PlainCallCard;
  // Another call in the same place begins anew.
  return <Card key={toolCallId || id} {...props} />;
});

function PlainCallCard(props: ToolCallCardProps) {
  const card = useRef<HTMLDivElement>(null);
  const { toolCallId, id } = props.toolPart;
  // Held here and not in the details, which are drawn only while the card is open.
  const [isInputOpen, setInputOpen] = useKeptFlag(`input:${toolCallId || id}`, false);
  return (
    <CardFrame
      {...props}
      cardRef={card}
      opensItself={props.defaultOpen ?? false}
      showsPreview
      renderDetails={() => (
        <ToolCardDetails
          part={props.toolPart}
          isInputOpen={isInputOpen}
          onInputOpenChange={(open) => toggleWithScrollAnchor(card.current, () => setInputOpen(open))}
        />
      )}
    />
  );
}

function ShellCallCard(props: ToolCallCardProps) {
  const card = useRef<HTMLDivElement>(null);
  // Called in the card because its state decides whether the card opens, which is before any
  // details exist. It also stays in use while the card is closed.
  const terminal = useTerminal(props.toolPart);
  // Any state but `idle` opens the card, unless the user has decided otherwise.
  const isRunning = terminal.view.state !== 'idle';
  return (
    <CardFrame
      {...props}
      cardRef={card}
      opensItself={props.defaultOpen || isRunning}
      showsPreview={false}
      renderDetails={() => <InteractiveTerminal part={props.toolPart} terminal={terminal} />}
    />
  );
}
