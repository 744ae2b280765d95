/*
 * Declares which stores and services the code that answers with a model may draw on, so that
 * functions such as `compact` can ask for these and not for the whole daemon. All imports are of
 * types and vanish at run time, so they can't close an import cycle.
 */
import type { AgentStore } from '../agents/agent_store';
import type { AttachmentStore } from '../attachments/attachment_store';
import type { ChatService } from '../chat/chat_service';
import type { ServiceCall } from '../chat/turn';
import type { AwaitingServices } from '../models/first_model';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import type { ConnectorStore } from '../teams/connector_store';
import type { TeamParts } from '../teams/team_functions';
import type { TeamSessions } from '../teams/team_sessions';
import type { TeamStore } from '../teams/team_store';
import type { ServiceCalls } from './service_calls';

/** What it takes of the daemon to answer with a model. */
export interface AnswerParts extends AwaitingServices, TeamParts {
  agents: AgentStore;
  attachments: AttachmentStore;
  chats: ChatService;
  connectors: ConnectorStore;
  /**
   * A chosen model goes through `fitWindow` here before its context is measured.
   */
  services: ServiceCalls;
  sessions: SessionStore;
  teams: TeamStore;
  teamSessions: TeamSessions;
  /** Counts the calls that belong to no answer. */
  usage: { addCall(session: SessionRecord, call: ServiceCall): void };
}
