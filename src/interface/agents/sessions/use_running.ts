import { useStore } from '@nanostores/react';
import type { AgentsWorkspace } from '../agents_workspace';
import type { AgentChat } from '../conversations/agent_chat';

/** The conversation whose turn is running, of whichever agent. */
export const useRunning = ({ conversations }: AgentsWorkspace): AgentChat | null =>
  useStore(conversations.running);
