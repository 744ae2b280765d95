import { useStore } from '@nanostores/react';
import { Mic, MicOff } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { Button } from '../../design/button';
import { useMessages } from '../../texts/message_formatter';
import { useComposerTexts } from '../composer_texts';
import { ToolbarButton } from '../toolbar/toolbar_button';
import type { VoiceInput, VoiceState } from './voice_input';

export function VoiceButton({ voice }: { voice: VoiceInput }) {
  const t = useMessages();
  const state = useStore(voice.state);
  const isRecording = state !== 'idle';
  return (
    <ToolbarButton
      label={t('chat.voiceInput')}
      testid="voice-input-button"
      aria-pressed={isRecording}
      disabled={state === 'starting' || state === 'processing'}
      onClick={voice.toggle}
      className="aria-pressed:bg-destructive/wash aria-pressed:text-destructive-text"
    >
      {isRecording ? <MicOff aria-hidden /> : <Mic aria-hidden />}
    </ToolbarButton>
  );
}

/** The dot follows the voice by itself, so that nothing else is drawn with every frame. */
function LevelDot({ voice }: { voice: VoiceInput }) {
  const level = useStore(voice.level);
  return (
    <span
      style={{ opacity: Math.max(0.35, level / 100) }}
      className="size-card-pad-sm shrink-0 rounded-full bg-destructive"
    />
  );
}

interface PanelProps {
  voice: VoiceInput;
  /** Has the user write on. */
  onEnd(): void;
}

export function VoiceRecordingPanel({ voice, onEnd }: PanelProps) {
  const state = useStore(voice.state);
  return state !== 'idle' && <Panel voice={voice} state={state} onEnd={onEnd} />;
}

function Panel({ voice, state, onEnd }: PanelProps & { state: VoiceState }) {
  const t = useMessages();
  const texts = useComposerTexts();
  const panel = useRef<HTMLDivElement>(null);
  // Screens stay mounted while others show; nobody shall be recorded without seeing it.
  useLayoutEffect(() => {
    const element = panel.current;
    if (!element) return;
    const observer = new ResizeObserver(() => element.offsetHeight === 0 && voice.leave());
    observer.observe(element);
    return () => observer.disconnect();
  }, [voice]);
  const latestEnd = useRef(onEnd);
  latestEnd.current = onEnd;
  useLayoutEffect(() => {
    const element = panel.current;
    return () => {
      const focused = document.activeElement;
      // The buttons take the focus along when they go.
      if (focused === document.body || element?.contains(focused)) latestEnd.current();
    };
  }, []);
  // The button that has ended the recording is disabled now, and would keep Enter from the message.
  useLayoutEffect(() => {
    if (state === 'processing' && document.activeElement?.matches(':disabled')) latestEnd.current();
  }, [state]);
  return (
    <div
      ref={panel}
      data-testid="voice-recording-panel"
      data-voice-state={state}
      className="flex items-center gap-item-gap border-border-subtle border-t p-control-tight ps-card-compact text-sm"
    >
      <div className="flex min-w-none flex-1 flex-wrap items-center gap-item-gap">
        <LevelDot voice={voice} />
        <span role="status" className="flex-1">
          {/* A microphone takes a moment to open, and longer where the system asks first. */}
          {state === 'listening' && t('chat.voiceListening')}
          {state === 'processing' && texts.transcribing}
        </span>
        <Button size="xs" variant="ghost" testid="voice-cancel-button" onClick={voice.cancel}>
          {t('chat.voiceCancel')}
        </Button>
      </div>
      {/* The toolbar moves up by this panel: whoever clicks again where the microphone stood means "Done". */}
      <div className="flex shrink-0 items-center gap-control-tight self-end">
        <Button
          size="icon-xs"
          radius="full"
          testid="voice-done-button"
          title={t('chat.voiceDone')}
          aria-label={t('chat.voiceDone')}
          disabled={state !== 'listening'}
          onClick={voice.stop}
        >
          <MicOff aria-hidden />
        </Button>
        <span aria-hidden className="size-icon-xl" />
      </div>
    </div>
  );
}
