/*
 * Draws the one round button that sends, steers, queues or stops. The host's props and the
 * in-flight mode become conditions, describeSendButton turns these into a kind and whether it is
 * enabled, and the kind picks label, icon, test id and action.
 */
import { useStore } from '@nanostores/react';
import { ArrowUp, Square } from 'lucide-react';
import { Button } from '../../design/button';
import { useMessages } from '../../texts/message_formatter';
import type { ChatComposerProps } from '../chat_composer_props';
import { type Composer, sendConditionsOf } from '../composer';
import { describeSendButton } from '../sending/send_rule';

const labelKeys = { send: 'chat.send', steer: 'chat.steer', queue: 'chat.queue', stop: 'chat.stop' } as const;

export function SendButton({ host, composer }: { host: ChatComposerProps; composer: Composer }) {
  const t = useMessages();
  // Read as a store, so a change of mode redraws the button by itself.
  const inFlightMode = useStore(composer.inFlightMode);
  const conditions = sendConditionsOf(host, inFlightMode);
  // A message that is only dictated waits for its words, too.
  const isDictated = useStore(composer.voice.state) === 'processing' && !conditions.isStreaming;
  // While dictated words are written down and no answer is streaming, sending is allowed even if
  // the conditions alone refuse it.
  const canSend = conditions.canSend || isDictated;
  // canSend must follow the spread, or the conditions' own value would win and a dictated message
  // could not be sent.
  const { kind, isEnabled } = describeSendButton({ ...conditions, canSend });
  const { sendTestId = 'composer-send-button', stopTestId = 'composer-stop-button' } = host;
  const isStop = kind === 'stop';
  const label = t(labelKeys[kind]);
  return (
    <span data-testid="composer-unified-action">
      <Button
        size="icon-sm"
        radius="full"
        title={label}
        aria-label={label}
        disabled={!isEnabled}
        testid={isStop ? stopTestId : sendTestId}
        onClick={() => {
          if (isStop) composer.host().onStop?.();
          else composer.submit();
          // The button is another one by now, and the user writes on.
          composer.draft.focus();
        }}
      >
        {isStop ? <Square aria-hidden className="size-icon-2xs fill-current" /> : <ArrowUp aria-hidden />}
      </Button>
    </span>
  );
}
