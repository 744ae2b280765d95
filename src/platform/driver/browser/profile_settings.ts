import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { type JsonRecord, parseRecord, recordOf } from '../../../shared/api/json_record';

const NEVER = 2;

function readSettings(path: string): JsonRecord {
  try {
    return parseRecord(readFileSync(path, 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/**
 * Keeps a profile's browser from looking up and greeting the servers of navigations that are then refused: a host name
 * alone can carry out what a sealed frame knows. No argument of the browser does that. Only while the browser is off.
 */
export function forbidPredictions(profilePath: string): void {
  const path = join(profilePath, 'Default', 'Preferences');
  const settings = readSettings(path);
  const net = recordOf(settings.net);
  if (net.network_prediction_options === NEVER) return;
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, JSON.stringify({ ...settings, net: { ...net, network_prediction_options: NEVER } }));
}
