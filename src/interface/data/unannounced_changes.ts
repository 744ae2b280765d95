import { bridgeTable } from '../../shared/api/bridge/bridge_table';
import { onBridgeAnswer } from './bridge_access';

const unannounced: ReadonlySet<string> = new Set(
  Object.entries(bridgeTable).flatMap(([name, entry]) =>
    entry.kind === 'request' && entry.effect === 'unannounced' ? name : [],
  ),
);

/**
 * The listener hears of each change that this page has made and that nobody else tells the other windows. Apart from the
 * access itself, since it takes the bridge's whole table, which no first picture needs.
 */
export const onUnannouncedChange = (listener: () => void): (() => void) =>
  onBridgeAnswer((method) => {
    if (unannounced.has(method)) listener();
  });
