/*
 * Keeps an error in drawing one message from taking down what is around it. After a failure the
 * boundary draws the message's text parts without Markdown, and tries the full view again once it
 * gets another message object.
 */
import { Component, type ReactNode } from 'react';
import { ErrorLine } from '../../design/message_lines';
import type { ChatMessage } from '../../messages/records/chat_message';
import { useInLocale } from '../../texts/bilingual_text';
import { copyTextOf } from './message_items';

function PlainMessage({ message }: { message: ChatMessage }) {
  const inLocale = useInLocale();
  return (
    <>
      <ErrorLine testid="message-failure">
        {inLocale({
          zh: '这条消息无法正常显示，以下是它的文字。',
          en: 'This message can’t be shown as it should. Here are its words.',
        })}
      </ErrorLine>
      <p className="select-text whitespace-pre-wrap break-words">{copyTextOf(message.parts)}</p>
    </>
  );
}

interface MessageBoundaryProps {
  message: ChatMessage;
  children: ReactNode;
}

/** A message that can't be drawn is read as plain text; the rest of its conversation stays. */
export class MessageBoundary extends Component<MessageBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  /**
   * Messages are compared by identity, so a changed copy gets a new try; if that fails too, the
   * plain text returns. The update set off here has the same message on both sides, which keeps it
   * from repeating.
   */
  override componentDidUpdate({ message }: MessageBoundaryProps) {
    if (this.state.hasFailed && message !== this.props.message) this.setState({ hasFailed: false });
  }

  override render() {
    const { message, children } = this.props;
    return this.state.hasFailed ? <PlainMessage message={message} /> : children;
  }
}
