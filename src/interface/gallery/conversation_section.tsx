/*
 * Shows the sample conversation and, on request, plays one more turn as if it were streaming. A
 * single number drives the playback: null means not started, and otherwise it is how many
 * characters of the Markdown sample have arrived. Each render derives the messages from it and
 * sets a timer for the next chunk.
 */
import { useEffect, useState } from 'react';
import { ConversationMessageFlow } from '../conversation/timeline/conversation_message_flow';
import { Button } from '../design/button';
import { notify } from '../design/notify';
import type { ChatMessage } from '../messages/records/chat_message';
import { ImagePreviewDialog } from '../resources/images/image_preview_dialog';
import { MessageQuoteScopeProvider } from '../resources/view_contexts';
import { conversation, makeMessage, text } from './conversation_sample';
import sample from './message_sample.md?raw';

/**
 * With the delay below this is at most 400 characters a second.
 */
const CHUNK = 24;
const CHUNK_MS = 60;

const quoteScope = () => ({ quoteResource: ({ name }: { name: string }) => notify.info(name) });

const question = makeMessage('user', [text('把所有格式都演示一遍')]);
/**
 * Built once, so each stage of the answer keeps the same message id and reads as one growing
 * message.
 */
const emptyAnswer = makeMessage('assistant', [], { status: 'streaming', pendingStartedAtUnixMs: Date.now() });

/** An answer that has got as far as this. */
function answerOf(length: number): ChatMessage {
  if (length === 0) return emptyAnswer;
  // The last step usually overshoots the sample; slice stops at its end, so the full text is
  // shown.
  const isOver = length >= sample.length;
  const state = isOver ? 'done' : 'streaming';
  return {
    ...emptyAnswer,
    status: isOver ? 'complete' : 'streaming',
    parts: [{ id: 'answer', type: 'text', text: sample.slice(0, length), state }],
  };
}

/** A conversation of everything, and a turn that streams in. */
export function ConversationSection() {
  const [length, setLength] = useState<number | null>(null);
  const isStreaming = length !== null && length < sample.length;
  // Has no dependency list: each render clears the old timer and sets a new one, so an unrelated
  // re-render restarts the wait.
  useEffect(() => {
    if (!isStreaming) return;
    // The first chunk waits 1.5 seconds, which leaves the pending answer visible for a while.
    const timer = setTimeout(() => setLength(length + CHUNK), length === 0 ? 1500 : CHUNK_MS);
    return () => clearTimeout(timer);
  });
  const messages = length === null ? conversation : [...conversation, question, answerOf(length)];
  return (
    <section className="gallery-section" data-testid="gallery-conversation">
      <h2>Conversation</h2>
      <div className="gallery-rows">
        <div className="gallery-row">
          <Button variant="outline" size="sm" onClick={() => setLength(0)}>
            Stream a turn
          </Button>
        </div>
        <MessageQuoteScopeProvider value={quoteScope}>
          <ImagePreviewDialog>
            <div className="gallery-conversation">
              <ConversationMessageFlow
                messages={messages}
                sessionId="gallery"
                bottomPadding={24}
                onRetryUserMessage={() => notify.info('重试')}
                onOpenModelSettings={() => notify.info('打开模型设置')}
              />
            </div>
          </ImagePreviewDialog>
        </MessageQuoteScopeProvider>
      </div>
    </section>
  );
}
