/*
 * Draws the assistant's composer by turning the stores of the chat into properties of the shared
 * ChatComposer. Submitting, steering and queueing all pass through composing.sendDraft, each with
 * another function of the chat, so the three send from the same draft. Model choice, stopping and
 * clearing go straight to the chat and its models.
 */
import { useStore } from '@nanostores/react';
import { useMemo } from 'react';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { ChatComposer } from '../composer/chat_composer';
import { spaceMemoryTabHref } from '../navigation/route_hash';
import { UploadError, useComposing } from '../session_chat/use_composing';
import { spaceSettings } from '../stores/space_settings_store';
import { workspaceStore } from '../stores/workspace_store';
import { setYoloModeWithToast } from '../stores/yolo_mode';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import type { AssistantChat } from './assistant_chat';

const openModelSettings = (): void => {
  window.location.hash = spaceMemoryTabHref('models');
};

export function AssistantComposer({ chat }: { chat: AssistantChat }) {
  const t = useMessages();
  const inLocale = useInLocale();
  const { models, composing } = chat;
  const { fields, canSend } = useComposing(composing);
  // Null settings are handed on as null primaries, while loaded settings without primaries give an
  // empty list. That keeps "not loaded yet" apart from "there are none".
  const { settings, error, providers } = useStore(models.models);
  const displayNames = useStore(models.displayNames);
  // This is what answers without a choice, and it is handed on as the effective model. The
  // answering model, which heeds the choice, goes into the context of the queue instead.
  const defaultModel = useStore(models.defaultModel);
  const answering = useStore(models.answering);
  const isConnected = useStore(chat.isConnected);
  // Also the lowest bit of contextRevision: a clearing count of 3 gives 6 at rest and 7 during a
  // turn, and the next clearing starts at 8. Doubling keeps the two causes from ever meeting in
  // one number.
  const isTurnRunning = useStore(chat.isTurnRunning);
  // Settings that are not loaded, or have no tool policy, count as off.
  const yoloModeEnabled = useStore(spaceSettings)?.toolPolicy?.yoloModeEnabled === true;
  const spaceId = useStore(workspaceStore.state).activeSpaceId;
  // Kept as one object until the space or the answering model changes, so that a redraw alone
  // hands on nothing new. With answering null it holds just the space.
  const queueResumeContext = useMemo(
    () => ({ spaceId: spaceId ?? undefined, ...answering }),
    [spaceId, answering],
  );

  return (
    <>
      <UploadError uploads={composing.uploads} testId="assistant-composer-upload-error" />
      <ChatComposer
        {...fields}
        onSubmit={() => composing.sendDraft(chat.send)}
        onSteer={() => composing.sendDraft(chat.steer)}
        onQueue={() => composing.sendDraft(chat.queue)}
        onStop={chat.stop}
        placeholder={t(isTurnRunning ? 'chat.steerPlaceholder' : 'daemonAssistant.placeholder')}
        canSend={canSend && isConnected}
        canQueue={canSend && isConnected}
        allowInFlightSubmit
        isStreaming={isTurnRunning}
        textareaTestId="assistant-textarea"
        sendTestId="assistant-send-button"
        stopTestId="assistant-stop-button"
        modelChoice={useStore(models.choice)}
        onSelectModel={models.select}
        primaries={settings && (settings.primaries ?? [])}
        defaultPrimary={settings?.defaultPrimary}
        primariesError={error}
        availableProviders={providers}
        providerDisplayNames={displayNames}
        effectiveProvider={defaultModel?.providerName}
        effectiveModelId={defaultModel?.modelId}
        onOpenModelSettings={openModelSettings}
        isConnected={isConnected}
        yoloModeEnabled={yoloModeEnabled}
        onYoloChange={setYoloModeWithToast}
        projectId={ASSISTANT_PROJECT_ID}
        sessionId={useStore(chat.sessionId)}
        mode="solo"
        // The numbers change with each clearing, and with each turn.
        contextRevision={2 * useStore(chat.contextRevision) + Number(isTurnRunning)}
        onClearContext={chat.clearContext}
        clearWarning={inLocale({
          zh: '当前对话也会从此页面消失，之后无法再在 tessarin 中打开。',
          en: 'The conversation also leaves this page, and tessarin can’t open it again.',
        })}
        queueEnabled
        queueScope="assistant"
        queueResumeContext={queueResumeContext}
      />
    </>
  );
}
