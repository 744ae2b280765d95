/*
 * Shows three selects for an image's resolution, quality and format. Each value lives in this
 * component's own state, so it starts from the default again whenever the component is mounted
 * anew.
 */
import { useState } from 'react';
import { useMessages } from '../texts/message_formatter';
import { Choice } from './labelled_choice';

/**
 * The ids are the values held in state; the labels add the aspect ratio.
 */
const RESOLUTIONS = [
  { id: '1024x1024', label: '1024x1024 (1:1)' },
  { id: '1024x1792', label: '1024x1792 (9:16)' },
  { id: '1792x1024', label: '1792x1024 (16:9)' },
];
/**
 * Gives pairs such as `png` and `PNG`.
 */
const FORMATS = ['png', 'webp', 'jpeg'].map((id) => ({ id, label: id.toUpperCase() }));

/** How pictures are wanted, for as long as the card is on show. */
export function ImagePreferences() {
  const t = useMessages();
  // Each initial value must be the id of one of its options. The quality options are built during
  // rendering because their labels need `t`.
  const [resolution, setResolution] = useState('1024x1024');
  const [quality, setQuality] = useState('standard');
  const [format, setFormat] = useState('png');
  return (
    <div data-testid="image-modality-preferences" className="mt-card-gap flex w-full flex-wrap gap-card-gap">
      <Choice
        label={t('settings.space.imageResolutionLabel')}
        value={resolution}
        options={RESOLUTIONS}
        onChange={setResolution}
      />
      <Choice
        label={t('settings.space.imageQualityLabel')}
        value={quality}
        options={[
          { id: 'standard', label: t('settings.space.imageQualityStandard') },
          { id: 'hd', label: t('settings.space.imageQualityHd') },
        ]}
        onChange={setQuality}
      />
      <Choice
        label={t('settings.space.imageFormatLabel')}
        value={format}
        options={FORMATS}
        onChange={setFormat}
      />
    </div>
  );
}
