import { useStore } from '@nanostores/react';
import { memo } from 'react';
import { appLocale } from '../texts/active_locale';
import { AsWritten } from './as_written';

interface ShownTextProps {
  text: string;
  /** Makes what nobody would see a part of the text, in the user's language. */
  show: (text: string) => string;
}

/** A text about which the user decides. To look through a long one takes a while, so that is done once. */
export const ShownText = memo(function ShownText({ text, show }: ShownTextProps) {
  useStore(appLocale);
  return <AsWritten text={show(text)} />;
});
