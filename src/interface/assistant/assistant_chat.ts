/*
 * Joins the assistant's conversation, sessions, models and draft into one object for its screen.
 * createAssistantChat makes and wires these parts, and connect then subscribes them to each other
 * and to the news of the daemon. The session id of the chat leads: each change of it makes the
 * draft and the model choice turn to that session. News and page answers are compared with the
 * same id, so those of other sessions leave this conversation alone.
 */
import { computed } from 'nanostores';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { removeAll } from '../../shared/removals';
import { type DraftPart, isAttachmentDraftPart, mergeAdjacentTextParts } from '../composer/draft/draft_parts';
import {
  clearSessionContext,
  createAssistantSession,
  getPendingApprovals,
  listAssistantSessions,
} from '../data/session_operations';
import { describeReadFailure, notify } from '../design/notify';
import type { ChatMessage } from '../messages/records/chat_message';
import { activeRoute } from '../navigation/active_route';
import { pushAssistantMessageSink } from '../rich_content/entities/assistant_message_sinks';
import { executionTaskPanel } from '../rich_content/executions/execution_task_panel';
import { createChatDraft } from '../session_chat/chat_draft';
import { createComposing } from '../session_chat/composing';
import { textSubmission } from '../session_chat/messages/outgoing_message';
import { followPageAnswers } from '../session_chat/page_answers';
import { createSessionChat } from '../session_chat/session_chat';
import { followSessionNews } from '../session_chat/session_news';
import { sessionPagesOf } from '../session_chat/session_pages';
import { followStopRequests } from '../session_chat/stop_requests';
import { learnWhetherTaken } from '../session_chat/taken_messages';
import { assistantNameStore } from '../stores/assistant_name_store';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { capabilityBridgeStore } from '../stores/capability_bridge_store';
import { assistantDraftKey, composerDraftStore } from '../stores/composer_draft_store';
import { isConnected } from '../stores/daemon_status_store';
import { readWhile } from '../stores/live_read';
import { modelChoiceStore } from '../stores/model_choice_store';
import { pageStorage } from '../stores/page_storage';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';
import { assistantSessionList } from '../stores/space_lists';
import { providerList, textCatalog, textSettings } from '../stores/text_models';
import { onChangeWhileShown, windowNews } from '../stores/window_news';
import { workspaceStore } from '../stores/workspace_store';
import { activeLocale } from '../texts/active_locale';
import { type BilingualText, inLocale } from '../texts/bilingual_text';
import { formatMessage } from '../texts/message_formatter';
import { createAssistantChatClient } from './assistant_chat_client';
import { createAssistantModels } from './assistant_models';
import { createAssistantSessions } from './assistant_sessions';

const ROUTES = ['assistant', 'chat'];

const isShown = computed(activeRoute.keepAliveId, (routeId) => routeId === 'assistant');
const getSpaceId = workspaceStore.getActiveSpaceId;
/**
 * The space is read at each call, so the key follows the space that is active at that moment. A
 * null session has a key too, for what is written before there is one.
 */
const draftKeyOf = (sessionId: string | null) => assistantDraftKey(getSpaceId(), sessionId);

/** The conversation with the built-in assistant, for as long as its screen is mounted. */
export function createAssistantChat() {
  /** The user's own name for the assistant, else the one of this language. */
  const name = computed(
    [assistantNameStore.name, activeLocale],
    (own) => own || formatMessage('daemonAssistant.title'),
  );
  /** Another screen is none of the assistant's, and that the daemon is away this one says itself. */
  function tellUnread(what: BilingualText, failure: unknown): void {
    if (isConnected.get() && isShown.get()) notify.error(describeReadFailure(what, failure));
  }
  const models = createAssistantModels({
    providerNames: capabilityBridgeStore,
    choices: modelChoiceStore,
    storage: pageStorage,
    settings: textSettings.known,
    catalog: textCatalog.known,
    providers: providerList.known,
  });
  const chat = createSessionChat({
    sessionId: null,
    projectId: ASSISTANT_PROJECT_ID,
    client: createAssistantChatClient(models),
    isConnected,
    isWatched: true,
    joinsRunningTurn: false,
    // The notice does not throw: the missing id is still returned, and the caller has to stop on
    // it.
    requireSpace() {
      const spaceId = getSpaceId();
      if (!spaceId) {
        notify.error(
          inLocale({
            zh: '当前空间身份尚未就绪，无法启动助理请求。',
            en: 'The space isn’t ready yet, so the assistant can’t start.',
          }),
        );
      }
      return spaceId;
    },
    // Wrapped in a function because sessions is declared further down and itself needs chat.
    // Naming sessions.ensureSession directly would read the constant before it exists, and fail.
    ensureSession: () => sessions.ensureSession(),
    getModel() {
      // Where no model can answer, answering is null and both names stay undefined.
      const { providerName, modelId } = models.answering.get() ?? {};
      return { servingProvider: providerName, servingModelId: modelId };
    },
    report(failure, message) {
      // Below a refused question stands why.
      if (failure !== 'start' || !isShown.get()) notify.error(message);
    },
    onTurnEnd: () => sessions.loadSessions(),
    readPage: sessionPagesOf(ASSISTANT_PROJECT_ID),
    getPendingApprovals,
    // A failure marked as repeated stays silent, so the user is not told the same thing again.
    onHistoryFailure(error, isRepeated) {
      if (!isRepeated) tellUnread({ zh: '助理对话', en: 'the conversation with the assistant' }, error);
    },
  });
  const sessions = createAssistantSessions({
    client: { listAssistantSessions, createAssistantSession },
    chat,
    isConnected,
    tellUnread,
    keepSessions: assistantSessionList.set,
  });
  const draft = createChatDraft(composerDraftStore, draftKeyOf, (message) =>
    learnWhetherTaken(ASSISTANT_PROJECT_ID, message),
  );
  const composing = createComposing(draft, async () => {
    // Without a session there is no scope at all, rather than one with an empty session id.
    const sessionId = await sessions.ensureSession();
    return sessionId ? { projectId: ASSISTANT_PROJECT_ID, sessionId } : null;
  });
  /** Sends what was not written in the composer. */
  function sendText(text: string): Promise<boolean> {
    const submission = textSubmission(text);
    // The arguments are evaluated first, so draft.said gets the session id as it stands before
    // chat.send runs, which is null if there is none yet.
    return chat.send(submission, draft.said(submission, chat.sessionId.get()));
  }

  // Null is left out, so before there is a session the project id is the one name. It is a
  // function so that the id is read when asked for, not when the sink is pushed.
  const namesOfConversation = () =>
    [chat.sessionId.get(), ASSISTANT_PROJECT_ID].filter((name) => name !== null);

  /** The texts that extensions hand to the assistant while its screen shows. */
  function followRoute(): () => void {
    let removeSink: (() => void) | undefined;
    // subscribe calls back at once with the present value, so a screen that already shows gets its
    // sink right away. Each call removes the former sink before it pushes another, which keeps it
    // to one at a time.
    const stop = isShown.subscribe((isNowShown) => {
      removeSink?.();
      removeSink = isNowShown
        ? pushAssistantMessageSink(({ text }) => void sendText(text), namesOfConversation)
        : undefined;
    });
    // The subscription ends first, so that no later change can push a sink that nobody removes.
    return () => {
      stop();
      removeSink?.();
    };
  }

  // The chat is spread first, so that the retry below takes the place of the chat's own.
  return {
    ...chat,
    isConnected,
    name,
    models,
    composing,
    sendText,

    retry(message: ChatMessage): void {
      // The button that was pressed goes with the question.
      composing.focus();
      void chat.retry(message);
    },

    // Has the daemon clear the session, then brings draft, other windows, task panel and messages
    // in line with that. If the request fails, nothing after it runs, and draft and messages stay
    // as they were.
    async clearContext(): Promise<void> {
      const sessionId = chat.sessionId.get();
      if (!sessionId) return;
      // Both the way to change the draft and the text of the messages are taken before the
      // request, since another session may be open by the time it is answered.
      const changeDraft = draft.changeLater();
      // As one JSON text, an attachment id is found however deep it lies in a message. If a
      // message holds the id 'a7', the draft part with 'a7' goes, while a file that no message
      // mentions stays in the composer.
      const said = JSON.stringify(chat.messages.get());
      await clearSessionContext({ sessionId, projectId: ASSISTANT_PROJECT_ID });
      // The files of the conversation are deleted, also those that the user has mentioned in the composer.
      const isLeft = (part: DraftPart) => !isAttachmentDraftPart(part) || !said.includes(part.attachmentId);
      // Taking out a part can leave two texts side by side: text, file, text becomes text, text,
      // which are merged into one.
      changeDraft((parts) => mergeAdjacentTextParts(parts.filter(isLeft)));
      // The id stays the same, so nextId repeats it: the session is renewed in place, not replaced
      // by another.
      windowNews.tellRenewal({ ownerId: ASSISTANT_PROJECT_ID, sessionId, nextId: sessionId });
      executionTaskPanel.close();
      chat.forget();
    },

    /** Begins to follow the daemon; the answer ends that. */
    connect(): () => void {
      // Comes before the subscription to the session id, which calls back at once with whatever id
      // is set by then. A list that is empty or not yet read assumes nothing.
      const [latest] = assistantSessionList.known.get().value ?? [];
      if (latest) sessions.assumeSession(latest.sessionId);
      return removeAll([
        chat.sessionId.subscribe((sessionId) => {
          draft.show(sessionId);
          models.showSession(sessionId);
        }),
        draft.followStore(),
        name.subscribe((label) => {
          // Both routes carry the same label. It is set at once on connecting, and again when the
          // user renames the assistant or changes the language.
          for (const route of ROUTES) setRouteBreadcrumb(route, [{ label }]);
        }),
        bridgeEventChannels.assistantChatStreamEvent.on(chat.follow),
        followSessionNews({
          follow: chat.follow,
          // The id is compared when news arrives, not when the subscription is made, since the
          // session can change in between.
          findConversation: (sessionId) => (sessionId === chat.sessionId.get() ? chat : undefined),
          loseConnection: chat.loseConnection,
          renew({ sessionId }) {
            // A renewal of another session must neither close the panel nor empty this
            // conversation.
            if (sessionId !== chat.sessionId.get()) return;
            executionTaskPanel.close();
            chat.forget();
          },
        }),
        onChangeWhileShown(isShown, () => {
          // While the daemon is away nothing is asked; the subscription to isConnected below loads
          // the sessions once it is back.
          if (isConnected.get()) void sessions.loadSessions();
        }),
        ...[textSettings, textCatalog, providerList].map((read) => readWhile(isShown, read)),
        followPageAnswers({
          hasSession: (sessionId) => sessionId === chat.sessionId.get(),
          isShown: () => activeRoute.isRouteActive('assistant'),
          onAnswer: (text) => sendText(text),
        }),
        followStopRequests(chat.stop),
        models.follow(),
        followRoute(),
        isConnected.subscribe((connected) => {
          // Runs at once if the daemon is already there, and again after each reconnection, so
          // that the list is read anew after an outage.
          if (connected) void sessions.loadSessions();
        }),
        () => {
          for (const route of ROUTES) clearRouteBreadcrumb(route);
        },
        chat.dispose,
      ]);
    },
  };
}

export type AssistantChat = ReturnType<typeof createAssistantChat>;
