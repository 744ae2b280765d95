/*
 * Binds the shared chat composer to one agent of a workspace. Draft, uploads and canSend come from
 * the workspace's composing object, while connection, profile, running turn and space settings are
 * read from stores, so a change in one of them draws the composer anew. Sending, steering and
 * queueing all go through composing.sendDraft and differ only in the workspace function they hand
 * it.
 */
import { useStore } from '@nanostores/react';
import { useMemo } from 'react';
import { ChatComposer } from '../../composer/chat_composer';
import { UploadError, useComposing } from '../../session_chat/use_composing';
import { spaceSettings } from '../../stores/space_settings_store';
import { setYoloModeWithToast } from '../../stores/yolo_mode';
import { useAgentsTexts } from '../agents_texts';
import type { AgentsWorkspace } from '../agents_workspace';
import type { AgentChat } from '../conversations/agent_chat';
import { nameOfAgent } from '../list/agent_entries';
import { modelChoiceOfBinding } from '../profile/agent_model_options';
import { useRunning } from './use_running';

interface AgentComposerProps {
  workspace: AgentsWorkspace;
  agentId: string;
  /** None before the first message. */
  chat?: AgentChat;
}

export function AgentComposer({ workspace, agentId, chat }: AgentComposerProps) {
  const texts = useAgentsTexts();
  const { composing, spaceId } = workspace;
  const { fields, canSend } = useComposing(composing);
  const isConnected = useStore(workspace.isConnected);
  const agent = useStore(workspace.profiles.profiles).get(agentId);
  // Compared by identity with the one running conversation, so a turn of another agent or in
  // another conversation leaves isStreaming false here, as does having no chat yet.
  const isTurnRunning = useRunning(workspace) === chat && chat !== undefined;
  // Settings not yet loaded, or without a tool policy, count as off.
  const yoloModeEnabled = useStore(spaceSettings)?.toolPolicy?.yoloModeEnabled === true;
  const modelChoice = useMemo(() => modelChoiceOfBinding(agent?.model), [agent?.model]);
  // A fresh object literal on each render would look like a new prop to the composer; this one
  // changes only with the space.
  const queueResumeContext = useMemo(() => ({ spaceId }), [spaceId]);
  const send = () => composing.sendDraft(workspace.sendUserMessage);

  /** An agent's context begins anew with a new conversation; the composer tells how that went. */
  const clearContext = async () => {
    const isNew = await workspace.startNewUserConversation();
    // startNewUserConversation reports failure by a false value, and the throw turns that into a
    // rejected promise for onClearContext, with the banner's text as its message.
    if (!isNew) throw new Error(workspace.banner.banner.get()?.text);
  };

  return (
    <>
      <UploadError uploads={composing.uploads} testId="agent-composer-upload-error" />
      <ChatComposer
        {...fields}
        placeholder={texts.talkPlaceholder(agent ? nameOfAgent(agent) : texts.someAgent)}
        projectId={agentId}
        sessionId={chat?.id}
        canSend={canSend && isConnected}
        canQueue={canSend && isConnected}
        isConnected={isConnected}
        isStreaming={isTurnRunning}
        allowInFlightSubmit
        onSubmit={send}
        onSteer={send}
        onQueue={() => composing.sendDraft(workspace.queueUserMessage)}
        onStop={workspace.stopAgentTurn}
        clearQuestion={texts.clearQuestion}
        onClearContext={clearContext}
        modelChoice={modelChoice}
        showModelIcon={false}
        // The numbers change with each turn.
        contextRevision={Number(isTurnRunning)}
        queueEnabled
        queueScope="team"
        queueResumeContext={queueResumeContext}
        yoloModeEnabled={yoloModeEnabled}
        onYoloChange={setYoloModeWithToast}
        textareaTestId="agent-user-chat-input"
        sendTestId="agent-user-chat-send"
        stopTestId="agent-user-chat-stop"
      />
    </>
  );
}
