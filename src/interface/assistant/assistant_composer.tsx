import { useStore } from '@nanostores/react';
import { useMemo } from 'react';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { ChatComposer } from '../composer/chat_composer';
import { composerDraftText, isAttachmentDraftPart } from '../composer/draft/draft_parts';
import { spaceMemoryTabHref } from '../shell/route_hash';
import { spaceSettings } from '../stores/space_settings_store';
import { workspaceStore } from '../stores/workspace_store';
import { setYoloModeWithToast } from '../stores/yolo_mode';
import { useMessages } from '../texts/message_formatter';
import type { AssistantChat } from './assistant_chat';

const openModelSettings = (): void => {
  window.location.hash = spaceMemoryTabHref('models');
};

export function AssistantComposer({ chat }: { chat: AssistantChat }) {
  const t = useMessages();
  const { draft, models, uploads } = chat;
  const parts = useStore(draft.parts);
  const text = composerDraftText(parts);
  const { settings, error, providers } = useStore(models.models);
  const displayNames = useStore(models.displayNames);
  const answering = useStore(models.answering);
  const { isUploading, error: uploadError } = useStore(uploads.state);
  const isConnected = useStore(chat.isConnected);
  const isTurnRunning = useStore(chat.isTurnRunning);
  const isBusy = useStore(chat.isBusy);
  const yoloModeEnabled = useStore(spaceSettings)?.toolPolicy?.yoloModeEnabled === true;
  const spaceId = useStore(workspaceStore.state).activeSpaceId;
  const canSend =
    isConnected && !isBusy && (text.trim() !== '' || parts.some((part) => isAttachmentDraftPart(part)));
  const queueResumeContext = useMemo(
    () => ({ spaceId: spaceId ?? undefined, ...answering }),
    [spaceId, answering],
  );

  return (
    <>
      {uploadError && (
        <p
          role="alert"
          data-testid="assistant-composer-upload-error"
          className="px-card-compact text-destructive-text text-xs"
        >
          {uploadError}
        </p>
      )}
      <ChatComposer
        draftParts={parts}
        value={text}
        onDraftPartsChange={(next) => {
          uploads.clearError();
          draft.setParts(next);
        }}
        onAttachFiles={uploads.choose}
        onPasteImages={uploads.paste}
        onFilesDrop={uploads.drop}
        attachDisabled={isUploading}
        onSubmit={chat.send}
        onSteer={chat.steer}
        onQueue={chat.queue}
        onStop={chat.stop}
        placeholder={t(isTurnRunning ? 'chat.steerPlaceholder' : 'daemonAssistant.placeholder')}
        canType={isConnected}
        canSend={canSend}
        canQueue={canSend}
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
        effectiveProvider={answering?.providerName}
        effectiveModelId={answering?.modelId}
        onOpenModelSettings={openModelSettings}
        isConnected={isConnected}
        yoloModeEnabled={yoloModeEnabled}
        onYoloChange={setYoloModeWithToast}
        projectId={ASSISTANT_PROJECT_ID}
        sessionId={useStore(chat.sessionId)}
        mode="solo"
        contextRevision={useStore(chat.contextRevision)}
        onClearContext={chat.clearContext}
        queueEnabled
        queueScope="assistant"
        queueResumeContext={queueResumeContext}
      />
    </>
  );
}
