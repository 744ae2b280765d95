/*
 * Lets the user choose the default audio model in three linked selects for provider, model and
 * voice. The choices shown are derived on each render from the editor's store, and picks go back
 * through the editor, so the selects hold no copy of their own. Changing the provider or the model
 * also settles the voice, because voices belong to a model. Where the service takes a free voice
 * id, VoiceIdField adds a text field that is checked and saved by button.
 */
import { useStore } from '@nanostores/react';
import { useState } from 'react';
import { Button } from '../design/button';
import { FormField } from '../design/form_field';
import { Input } from '../design/input';
import { notify } from '../design/notify';
import { useMessages } from '../texts/message_formatter';
import { listCandidates } from './candidate_pool';
import type { CategoryEditor } from './category_editor';
import { Choice } from './labelled_choice';
import { isCompleteIdentity, isSameModel } from './model_identity';
import { useModelsTexts } from './models_texts';
import { listVoicesForModel, resolveVoiceInputMode, validateVoiceId } from './tts_voices';

interface VoiceIdFieldProps {
  stored: string;
  disabled: boolean;
  onSave: (voice: string) => Promise<boolean>;
}

/** For a service whose voices only the account's owner knows. */
function VoiceIdField({ stored, disabled, onSave }: VoiceIdFieldProps) {
  const t = useMessages();
  const texts = useModelsTexts();
  // Null means untouched, so the field follows the stored voice. An emptied field is "" and stays
  // empty, since ?? replaces only null and undefined.
  const [typed, setTyped] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    const voice = (typed ?? stored).trim();
    // A problem is a message key for t. Returning here keeps the typed text, and nothing is sent.
    const problem = validateVoiceId('voice_id', voice);
    if (problem) {
      notify.error(t(problem));
      return;
    }
    setSaving(true);
    const isSaved = await onSave(voice);
    setSaving(false);
    // Only a successful save drops the typed text and shows the stored voice again; after a
    // refusal the user can correct the text and retry.
    if (isSaved) setTyped(null);
  };
  return (
    <div className="flex min-w-none flex-1 items-end gap-item-gap">
      <FormField label="voice_id" className="flex-1 gap-item-gap-xs">
        <Input
          size="xs"
          testid="audio-voice-id-input"
          placeholder={t('settings.space.audioVoiceIdPlaceholder')}
          value={typed ?? stored}
          onValueChange={setTyped}
        />
      </FormField>
      <Button
        variant="outline"
        size="sm"
        testid="audio-voice-save-button"
        disabled={disabled || isSaving}
        onClick={save}
      >
        {texts.saveVoice}
      </Button>
    </div>
  );
}

const AUDIO_OUTPUT_FORMATS = ['mp3', 'wav', 'pcm', 'flac'].map((id) => ({ id, label: id.toUpperCase() }));
const PRESET_VOICES = ['default', 'male', 'female'].map((id) => ({ id, label: id }));

/** The default of the audio category: a provider, one of its models, and a voice of that. */
export function AudioChoice({ editor, isConnected }: { editor: CategoryEditor; isConnected: boolean }) {
  const t = useMessages();
  const texts = useModelsTexts();
  const [format, setFormat] = useState('mp3');
  const [presetVoice, setPresetVoice] = useState('default');
  const state = useStore(editor.state);
  const { defaultPrimary, providers, record } = state;
  const candidates = listCandidates(state, 'audio').filter((model) => isCompleteIdentity(model));
  const providerIds = [...new Set(candidates.map(({ providerInstanceId }) => providerInstanceId))];
  // The default's provider wins even if it has no candidate now; then the list of models is empty
  // and no model is chosen. Without a default, the first candidate's provider is shown.
  const providerId = defaultPrimary?.providerInstanceId ?? providerIds[0] ?? '';
  const models = candidates.filter(({ providerInstanceId }) => providerInstanceId === providerId);
  const chosen = candidates.find((model) => isSameModel(model, defaultPrimary));
  const voicesOf = (model: typeof chosen) => (model ? listVoicesForModel(model.modelId, model.voices) : []);
  const voices = voicesOf(chosen);
  const stored = record?.voice ?? '';
  const mode = resolveVoiceInputMode(
    defaultPrimary?.wireProtocol,
    providers.find(({ name }) => name === providerId)?.officialProvider,
  );
  const disabled = !isConnected || !record;
  // Decides what the voice select shows. With voices a and b, a stored b shows b. A stored x shows
  // nothing in voice_id mode, as the text field holds it, and a in other modes. With nothing
  // stored, a is shown.
  const isListed = voices.some(({ id }) => id === stored);
  // A voice of the user's own stands in its field below.
  const shownVoice = isListed ? stored : mode === 'voice_id' && stored ? '' : (voices[0]?.id ?? '');
  const pickModel = (model: typeof chosen) => {
    // A lookup that finds nothing must not clear or replace the present default.
    if (!model) return;
    const known = voicesOf(model);
    // The stored voice is kept if the new model has it too. With b stored, a model with a and b
    // keeps b, one with c and d gets c, and one without voices gets an empty voice.
    const voice = known.find(({ id }) => id === stored) ?? known[0];
    editor.setDefaultModel(model, voice?.id ?? '');
  };
  return (
    <div className="flex flex-col gap-card-gap">
      <div className="flex w-full flex-wrap gap-card-gap">
        <Choice
          label={texts.provider}
          testid="audio-provider-select"
          value={providerId}
          options={providerIds.map((id) => ({ id, label: id }))}
          disabled={disabled}
          onChange={(id) => pickModel(candidates.find(({ providerInstanceId }) => providerInstanceId === id))}
        />
        <Choice
          label={texts.model}
          testid="audio-model-select"
          value={chosen?.modelId ?? ''}
          options={models.map(({ modelId }) => ({ id: modelId, label: modelId }))}
          disabled={disabled}
          onChange={(id) => pickModel(models.find(({ modelId }) => modelId === id))}
        />
        <Choice
          label={texts.voice}
          testid="audio-voice-select"
          value={shownVoice}
          options={voices}
          disabled={disabled}
          onChange={editor.saveVoice}
        />
      </div>
      <div data-testid="audio-modality-preferences" className="flex w-full flex-wrap gap-card-gap">
        <Choice
          label={t('settings.space.audioFormatLabel')}
          testid="audio-format-select"
          value={format}
          options={AUDIO_OUTPUT_FORMATS}
          onChange={setFormat}
        />
        <Choice
          label={texts.presetVoice}
          testid="audio-voice-preset-select"
          value={presetVoice}
          options={PRESET_VOICES}
          onChange={setPresetVoice}
        />
        {mode === 'voice_id' && (
          <VoiceIdField stored={stored} disabled={disabled || !defaultPrimary} onSave={editor.saveVoice} />
        )}
      </div>
    </div>
  );
}
