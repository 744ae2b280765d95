/*
 * Shows the assistant's screen: the conversation, its composer, and a banner while the daemon is
 * away. AssistantPage makes one chat, connects it while mounted and hands it down; composer and
 * messages read its stores themselves. The two providers around them give the content the project,
 * the session and the composer that quotes go to.
 */
import { useStore } from '@nanostores/react';
import { WifiOff } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { ConversationMessageFlow } from '../conversation/timeline/conversation_message_flow';
import { useDrawnStore } from '../conversation/timeline/use_drawn_store';
import { Button } from '../design/button';
import { LoadingLine } from '../design/loading_line';
import { MessageQuoteScopeProvider } from '../resources/view_contexts';
import { ProjectResourceScopeProvider } from '../rich_content/project_resource_scope';
import { ConversationStage, type StageRoom } from '../session_chat/conversation_stage';
import { daemonStatus } from '../stores/daemon_status_store';
import { useMessages } from '../texts/message_formatter';
import { createScreenTexts } from '../texts/screen_texts';
import { type AssistantChat, createAssistantChat } from './assistant_chat';
import { AssistantComposer } from './assistant_composer';
import { WelcomeScreen } from './welcome_screen';

const { useTexts } = createScreenTexts({
  'zh-CN': { showDaemon: '查看守护进程', reading: '正在读取对话…' },
  'en-US': { showDaemon: 'Show the daemon', reading: 'Loading the conversation…' },
});

/** Why there is no assistant, and the way to where something can be done about it. */
function DisconnectedBanner({ reason }: { reason: string | null | undefined }) {
  const t = useMessages();
  const texts = useTexts();
  // The first line is enough here: the daemon's page shows all that it has printed.
  const [cause = ''] = reason?.split('\n') ?? [];
  // Without a reason the cause is an empty text, and the general warning stands alone.
  return (
    <div
      role="status"
      data-testid="assistant-disconnected-banner"
      className="flex items-center gap-item-gap bg-warning-muted px-panel py-control-tight text-warning-foreground-aa text-xs"
    >
      <WifiOff aria-hidden className="size-icon-xs shrink-0" />
      <p className="min-w-0 flex-1 select-text">
        {t('daemonAssistant.disconnectedWarning')} {cause}
      </p>
      <Button
        variant="outline"
        size="xs"
        testid="assistant-show-daemon"
        onClick={() => {
          // Setting the hash changes the route without loading the page anew.
          window.location.hash = '#daemon';
        }}
      >
        {texts.showDaemon}
      </Button>
    </div>
  );
}

/** The chat with the built-in assistant. The shell keeps it mounted while other screens show. */
export function AssistantPage() {
  // The function is passed, not called: React runs it for the first render and keeps the result.
  // Calling it here would build a whole new chat at each redraw, only to throw it away.
  const [chat] = useState(createAssistantChat);
  // The arrow gives back what connect answers, so React ends all the subscriptions when the screen
  // is unmounted.
  useEffect(() => chat.connect(), [chat]);
  const name = useStore(chat.name);
  const isConnected = useStore(chat.isConnected);
  // No status at all counts as starting too. A daemon that is connecting but already has an error
  // does not, so the banner then shows that error.
  const daemon = useStore(daemonStatus);
  // With the application: mostly it is over before anybody could read of it.
  const isDaemonStarting = !daemon || (daemon.state === 'connecting' && !daemon.error);
  const sessionId = useStore(chat.sessionId);

  // A new object at each render would redraw everything that reads this context, so it changes
  // with the session alone. A null session is passed on as undefined.
  const resourceScope = useMemo(
    () => ({ projectId: ASSISTANT_PROJECT_ID, sessionId: sessionId ?? undefined }),
    [sessionId],
  );
  // Two arrows on purpose: useMemo calls the outer one and keeps the inner one. With a single
  // arrow the context would hold the composing object itself instead of a function that returns
  // it.
  const getQuoteScope = useMemo(() => () => chat.composing, [chat]);

  return (
    <ProjectResourceScopeProvider value={resourceScope}>
      <MessageQuoteScopeProvider value={getQuoteScope}>
        <h1 className="sr-only" data-testid="assistant-header-title">
          {name}
        </h1>
        {!isConnected && !isDaemonStarting && <DisconnectedBanner reason={daemon?.error} />}
        <ConversationStage
          composer={<AssistantComposer chat={chat} />}
          scrollerTestId="assistant-messages-scroller"
          composerTestId="floating-composer-container"
          jumpTestId="assistant-scroll-to-bottom-btn"
        >
          {(room) => <Messages chat={chat} room={room} />}
        </ConversationStage>
      </MessageQuoteScopeProvider>
    </ProjectResourceScopeProvider>
  );
}

/** Apart from the screen, since only this is drawn anew while an answer streams. */
function Messages({ chat, room }: { chat: AssistantChat; room: StageRoom }) {
  // All stores are read above the early return, since React needs the same hooks in the same order
  // whether or not there are messages.
  const texts = useTexts();
  const messages = useDrawnStore(chat.messages);
  const sessionId = useStore(chat.sessionId);
  // isRead tells a conversation that is empty from one that has not been read yet; the list of
  // messages looks the same for both.
  const { isRead, hasMore, isLoadingEarlier } = useStore(chat.history.pages);
  const isConnected = useStore(chat.isConnected);
  const isTurnRunning = useStore(chat.isTurnRunning);
  const providerDisplayNames = useStore(chat.models.displayNames);
  const name = useStore(chat.name);
  // Once read, an empty conversation shows the welcome. Before that a loading line stands here,
  // but only while connected: without the daemon it would announce something that cannot arrive,
  // so nothing is drawn.
  if (messages.length === 0) {
    return (
      <div className="flex min-h-full" style={{ paddingBottom: room.bottomPadding }}>
        {isRead ? (
          <WelcomeScreen name={name} isDisabled={!isConnected || isTurnRunning} onSend={chat.sendText} />
        ) : (
          isConnected && <LoadingLine>{texts.reading}</LoadingLine>
        )}
      </div>
    );
  }
  // The room is spread first, so the properties named after it win.
  return (
    <ConversationMessageFlow
      {...room}
      messages={messages}
      speakerName={name}
      sessionId={sessionId ?? undefined}
      providerDisplayNames={providerDisplayNames}
      hasMoreHistory={hasMore}
      loadingEarlier={isLoadingEarlier}
      onLoadEarlier={chat.history.loadEarlier}
      onApprovalDecision={chat.decide}
      onRetryUserMessage={chat.retry}
    />
  );
}
