/*
 * Connects the lead's composing actions and the live state of the group to the shared
 * ChatComposer. Draft and sending belong to the composing object that is passed in; the count of
 * queued messages is the one piece of state kept here. Whether the lead is executing decides the
 * placeholder and the streaming state.
 */
import { useStore } from '@nanostores/react';
import { useCallback, useMemo, useState } from 'react';
import { ChatComposer } from '../../composer/chat_composer';
import type { Draft } from '../../composer/draft/draft_parts';
import { UploadError, useComposing } from '../../session_chat/use_composing';
import { spaceSettings } from '../../stores/space_settings_store';
import { setYoloModeWithToast } from '../../stores/yolo_mode';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { useOwner } from '../../team_store/use_owner';
import { useWorkTexts } from '../work_texts';
import { type LeadComposing, withDraftUsage } from './lead_composing';

interface LeadComposerProps {
  composing: LeadComposing;
  teamId: string;
  spaceId: string | null;
  sessionId: string | undefined;
}

/** The composer of a group's conversation with its lead. */
export function LeadComposer({ composing, teamId, spaceId, sessionId }: LeadComposerProps) {
  const texts = useWorkTexts();
  const lead = useOwner(groupLiveStore.agents, PRINCIPAL);
  const tasks = useStore(groupLiveStore.tasks);
  const stats = useOwner(groupLiveStore.contextStatsByOwner, PRINCIPAL);
  const { fields, canSend } = useComposing(composing);
  // False as well while the lead isn't known yet.
  const isExecuting = lead?.executing === true;
  const [queueCount, setQueueCount] = useState(0);
  // The composer's own count wins, and the store's queued tasks serve when it is 0. They aren't
  // added: 2 and 5 give 2, 0 and 5 give 5.
  const waiting = queueCount || tasks.filter(({ status }) => status === 'queued').length;
  const yoloModeEnabled = useStore(spaceSettings)?.toolPolicy?.yoloModeEnabled === true;
  // Memoized so that the composer gets the same object until the space or the team changes.
  const queueResumeContext = useMemo(() => ({ spaceId: spaceId ?? undefined, teamId }), [spaceId, teamId]);
  // A draft of 10 characters with one attachment adds 4 + 256 = 260 tokens to the lead's usage;
  // without stats the answer is null.
  const contextStats = useCallback((draft: Draft) => withDraftUsage(stats, draft), [stats]);

  return (
    <div>
      <UploadError uploads={composing.uploads} testId="member-chat-upload-error" />
      <ChatComposer
        {...fields}
        placeholder={isExecuting ? texts.steerPlaceholder : texts.talkPlaceholder(lead?.name || texts.member)}
        statusText={waiting > 0 ? texts.queued(waiting) : undefined}
        projectId={lead?.id}
        sessionId={sessionId}
        canSend={canSend}
        canQueue={canSend}
        isStreaming={isExecuting}
        allowInFlightSubmit
        onSubmit={composing.submit}
        onSteer={composing.steer}
        onQueue={composing.queue}
        onStop={composing.stop}
        onClearContext={composing.startNewConversation}
        contextStats={contextStats}
        contextRevision={Number(isExecuting)}
        yoloModeEnabled={yoloModeEnabled}
        onYoloChange={setYoloModeWithToast}
        showModelIcon={false}
        queueEnabled
        queueScope="team"
        queueResumeContext={queueResumeContext}
        onQueueCountChange={setQueueCount}
        textareaTestId="chat-composer-input"
      />
    </div>
  );
}
