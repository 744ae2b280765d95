import { useEffect, useState } from 'react';
import { findOpener, returnFocusTo } from './focus_handover';

/** For a field that opens where something stood: when it goes, what opened it gets the focus back. */
export function useFocusReturn(isWanted: boolean): void {
  const [opener] = useState(() => (isWanted ? findOpener() : null));
  useEffect(() => () => returnFocusTo(opener), [opener]);
}
