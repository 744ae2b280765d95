/*
 * Offers the choice between percentages and absolute token counts as a pair of mode buttons. It
 * keeps no state: the caller passes the current mode and stores the new one.
 */
import type { WatermarkMode } from '../../../shared/api/context_strategy';
import { useMessages } from '../../texts/message_formatter';
import { ModeButtons } from '../mode_buttons';

interface WatermarkModeButtonsProps {
  testid: string;
  value: WatermarkMode;
  onChange: (mode: WatermarkMode) => void;
}

/**
 * The test id is taken out to derive the buttons' ids: "idle-watermark-mode" gives
 * "idle-watermark-mode-percent" and "idle-watermark-mode-tokens".
 */
export function WatermarkModeButtons({ testid, ...rest }: WatermarkModeButtonsProps) {
  const t = useMessages();
  return (
    <ModeButtons
      label={t('settings.space.ctxWatermarkMode')}
      testid={testid}
      options={[
        { value: 'percent', label: t('settings.space.ctxModePercent'), testid: `${testid}-percent` },
        { value: 'absolute_tokens', label: t('settings.space.ctxModeAbsolute'), testid: `${testid}-tokens` },
      ]}
      {...rest}
    />
  );
}
