import type { AgentStore } from '../agents/agent_store';
import type { AttachmentStore } from '../attachments/attachment_store';
import type { ChatService } from '../chat/chat_service';
import type { ModelServices } from '../models/choose_model';
import type { SessionStore } from '../sessions/session_store';
import type { KnowledgeStore } from '../teams/knowledge_store';
import type { TeamSessions } from '../teams/team_sessions';
import type { TeamStore } from '../teams/team_store';
import type { ServiceCalls } from './service_calls';

/** What it takes of the daemon to answer with a model. */
export interface AnswerParts extends ModelServices {
  agents: AgentStore;
  attachments: AttachmentStore;
  chats: ChatService;
  knowledge: KnowledgeStore;
  services: ServiceCalls;
  sessions: SessionStore;
  teams: TeamStore;
  teamSessions: TeamSessions;
}
