import type { ChatStreamEnvelope } from '../../shared/api/sessions/types';
import { type Removal, removeAll } from '../../shared/removals';
import { onQueueUpdated } from '../data/queue_operations';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { daemonStatus } from '../stores/daemon_status_store';
import { dropSteersRecycledToQueue } from '../stores/pending_steer_store';
import { type Renewal, windowNews } from '../stores/window_news';
import type { Conversation } from './conversation';

interface SessionNews {
  /** Takes what the host pushes for the sessions' turns. */
  follow(envelope: ChatStreamEnvelope): void;
  findConversation(sessionId: string): Pick<Conversation, 'takeDecision'> | undefined;
  loseConnection(): void;
  /** The user has cleared a conversation in another window, or begun it anew there. */
  renew(renewal: Renewal): void;
}

/** Hands on what the daemon and other windows tell of sessions: the same for assistant, agents and groups. */
export const followSessionNews = (news: SessionNews): Removal =>
  removeAll([
    bridgeEventChannels.chatStreamEvent.on(news.follow),
    onQueueUpdated(dropSteersRecycledToQueue),
    windowNews.onDecision((decision) => news.findConversation(decision.sessionId)?.takeDecision(decision)),
    windowNews.onRenewal(news.renew),
    daemonStatus.listen((status, previous) => {
      if (previous?.state === 'connected' && status?.state !== 'connected') news.loseConnection();
    }),
  ]);
