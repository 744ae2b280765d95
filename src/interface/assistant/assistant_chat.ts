import { atom, computed } from 'nanostores';
import { type ApprovalDecision, ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { createDraftUploads } from '../composer/attachments/draft_uploads';
import { resourceToDraftParts } from '../composer/attachments/quoted_resource';
import { mergeDraftParts } from '../composer/draft/draft_parts';
import { applyApprovalDecision, submitApprovalDecision } from '../conversation/approvals/approval_decisions';
import type { ChatMessage } from '../conversation/records/chat_message';
import type { ResourceQuote } from '../conversation/resources/resource_quote';
import * as desktopApi from '../data/desktop_api';
import { toastError } from '../design/notify';
import { pushAssistantMessageSink } from '../rich_content/entities/assistant_message_sinks';
import { activeRoute } from '../shell/active_route';
import { assistantNameStore } from '../stores/assistant_name_store';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { capabilityBridgeStore } from '../stores/capability_bridge_store';
import { assistantDraftKey, composerDraftStore } from '../stores/composer_draft_store';
import { daemonStatus } from '../stores/daemon_status_store';
import { modelChoiceStore } from '../stores/model_choice_store';
import { pageEvents } from '../stores/page_events';
import { pageStorage } from '../stores/page_storage';
import { dropSteersRecycledToQueue } from '../stores/pending_steer_store';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';
import {
  getCachedAssistantSessions,
  loadProviders,
  setCachedAssistantSessions,
} from '../stores/space_catalog_cache';
import { LOCAL_SPACE_ID, workspaceStore } from '../stores/workspace_store';
import { activeLocale, formatMessage } from '../texts/message_formatter';
import { createAssistantDraft } from './assistant_draft';
import { createAssistantModels } from './assistant_models';
import { createAssistantSessions } from './assistant_sessions';
import { changeMessages, createAssistantState } from './assistant_state';
import { createAssistantTurns } from './assistant_turns';
import { submissionOfMessage, textSubmission } from './messages/outgoing_message';
import { followPageAnswers } from './page_answers';
import { createRelayedTurns } from './relayed_turns';

/** The shell fires it for the Escape key. */
const STOP_TURN_EVENT = 'tessarin:agent-stop-turn';

const getSpaceId = () => workspaceStore.getState().activeSpaceId;
const draftKeyOf = (sessionId: string | null) => assistantDraftKey(getSpaceId(), sessionId);

/** The conversation with the built-in assistant, for as long as its screen is mounted. */
export function createAssistantChat() {
  const state = createAssistantState();
  const isConnected = computed(daemonStatus, (status) => status?.state === 'connected');
  /** The user's own name for the assistant, else the one of this language. */
  const name = computed(
    [assistantNameStore.name, activeLocale],
    (own) => own || formatMessage('daemonAssistant.title'),
  );
  const draft = createAssistantDraft(composerDraftStore, draftKeyOf);
  const models = createAssistantModels({
    providerNames: capabilityBridgeStore,
    choices: modelChoiceStore,
    storage: pageStorage,
    getCategorySettings: desktopApi.getCategorySettings,
    loadProviders: () => loadProviders(getSpaceId() ?? LOCAL_SPACE_ID),
  });
  const sessions = createAssistantSessions({
    client: desktopApi,
    state,
    isConnected,
    keepSessions: (list) => setCachedAssistantSessions(getSpaceId() ?? LOCAL_SPACE_ID, list),
    moveDraftTo: (sessionId) => composerDraftStore.promote(draftKeyOf(null), draftKeyOf(sessionId)),
  });
  const turns = createAssistantTurns({
    client: desktopApi,
    state,
    sessions,
    isConnected,
    getSpaceId,
    getModelChoice: models.choice.get,
    getAnsweringModel: models.answering.get,
  });
  const followRelayedEvent = createRelayedTurns(state, sessions);
  const uploads = createDraftUploads(async () => {
    const sessionId = await sessions.ensureSession();
    return sessionId ? { projectId: ASSISTANT_PROJECT_ID, sessionId } : null;
  });

  /** Sending, steering and queueing from the composer: one at a time, so that a second press sends nothing twice. */
  const isBusy = atom(false);
  const runExclusive = (operation: typeof turns.send) => async (): Promise<void> => {
    if (isBusy.get()) return;
    isBusy.set(true);
    try {
      const submission = draft.submission();
      await operation(submission, draft.sent(submission));
    } finally {
      isBusy.set(false);
    }
  };

  const sendText = (text: string) => turns.send(textSubmission(text));

  function followConnection(connected: boolean): void {
    if (connected) {
      void sessions.loadSessions();
      void models.load();
    } else {
      models.stop();
      turns.loseConnection();
    }
  }

  /** The texts that other places of the window hand to the assistant while its screen shows. */
  function followRoute(): () => void {
    let removeSink: (() => void) | undefined;
    const stop = activeRoute.keepAliveId.subscribe((routeId) => {
      removeSink?.();
      removeSink =
        routeId === 'assistant' ? pushAssistantMessageSink(({ text }) => sendText(text)) : undefined;
    });
    return () => {
      stop();
      removeSink?.();
    };
  }

  return {
    ...state,
    isConnected,
    isBusy,
    name,
    draft,
    models,
    uploads,
    sendText,
    send: runExclusive(turns.send),
    steer: runExclusive(turns.steer),
    queue: runExclusive(turns.queue),
    stop: turns.stop,
    clearContext: turns.clearContext,

    retry(message: ChatMessage): void {
      const submission = submissionOfMessage(message);
      void turns.retry(message, submission, draft.sent(submission));
    },

    async decide(decision: ApprovalDecision): Promise<void> {
      changeMessages(state, (messages) => applyApprovalDecision(messages, decision));
      try {
        await submitApprovalDecision(decision);
      } catch (error) {
        toastError(error);
        await sessions.loadHistory();
      }
    },

    async quoteResource(resource: ResourceQuote): Promise<void> {
      const context = { projectId: ASSISTANT_PROJECT_ID, sessionId: await sessions.ensureSession() };
      const quoted = await resourceToDraftParts(resource, context);
      if (quoted.length > 0) draft.setParts(mergeDraftParts(draft.parts.get(), quoted));
    },

    /** Begins to follow the daemon; the answer ends that. */
    connect(): () => void {
      const [latest] = getCachedAssistantSessions(getSpaceId() ?? LOCAL_SPACE_ID) ?? [];
      if (latest) sessions.assumeSession(latest.sessionId);
      const removals = [
        state.sessionId.subscribe((sessionId) => {
          draft.showSession(sessionId);
          models.showSession(sessionId);
        }),
        name.subscribe((label) => {
          for (const route of ['assistant', 'chat']) setRouteBreadcrumb(route, [{ label }]);
        }),
        bridgeEventChannels.assistantChatStreamEvent.on(turns.followStream),
        bridgeEventChannels.chatStreamEvent.on(followRelayedEvent),
        desktopApi.onQueueUpdated(dropSteersRecycledToQueue),
        desktopApi.onCategorySettingsChanged((category) => {
          if (isConnected.get() && (!category || category === 'text')) void models.load();
        }),
        followPageAnswers({
          hasSession: (sessionId) => sessionId === state.sessionId.get(),
          isShown: () => activeRoute.isRouteActive('assistant'),
          onAnswer: sendText,
        }),
        models.followNames(),
        followRoute(),
        isConnected.subscribe(followConnection),
      ];
      pageEvents.addEventListener(STOP_TURN_EVENT, turns.stop);
      return () => {
        pageEvents.removeEventListener(STOP_TURN_EVENT, turns.stop);
        for (const remove of removals) remove();
        for (const route of ['assistant', 'chat']) clearRouteBreadcrumb(route);
        sessions.stop();
        models.stop();
        turns.dispose();
      };
    },
  };
}

export type AssistantChat = ReturnType<typeof createAssistantChat>;
