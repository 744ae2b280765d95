/*
 * Runs the environment classification through a table of builds, host answers and client versions.
 * Each case creates its own environment with scripted surroundings, checks what is known from the
 * build alone, then refreshes and checks both the returned value and the store.
 */
import { expect, it } from 'vitest';
import { createAppEnvironment } from './app_environment';

const prod = { env: 'prod', isSit: false, isProd: true, isDev: false };
const sit = { env: 'sit', isSit: true, isProd: false, isDev: false };
/**
 * A development build also counts as 'sit'; only the extra flag sets it apart.
 */
const dev = { ...sit, isDev: true };

interface Case {
  build?: { env?: string; version?: string };
  config?: { appEnv?: string; appVersion?: string };
  clientVersion?: string;
}

const release = { env: 'prod', version: '0.1.1' };

it.each<[string, Case, object]>([
  ['no host', { build: release }, { ...prod, version: '0.1.1' }],
  [
    'a test host',
    { build: release, config: { appEnv: 'sit', appVersion: '2.0' } },
    { ...sit, version: '2.0' },
  ],
  [
    'a name in any form',
    { config: { appEnv: ' PROD ', appVersion: '1-dev' } },
    { ...prod, version: '1-dev' },
  ],
  ['an unknown name', { config: { appEnv: 'staging', appVersion: '1-sit' } }, { ...sit, version: '1-sit' }],
  [
    'a host without a version',
    { build: release, config: { appEnv: 'dev' }, clientVersion: '3' },
    { ...dev, version: '3' },
  ],
  ['a build without constants', {}, { ...dev, version: '0.0.1-dev' }],
])('classifies %s', async (_, { build = {}, config, clientVersion }, expected) => {
  const { appEnvironment, refreshAppEnvironment } = createAppEnvironment({
    build,
    getWindowConfig: async () => config ?? null,
    // A case without a client version stands for a missing bridge, so the refresh has to survive
    // the rejection.
    getClientInfo: async () => {
      if (!clientVersion) throw new Error('Desktop bridge is unavailable.');
      return { version: clientVersion };
    },
  });
  // Before the refresh every case is 'prod', even the one without constants: its fallback version
  // is shown but not yet classified.
  expect(appEnvironment.get()).toMatchObject({ env: 'prod', version: build.version ?? '0.0.1-dev' });
  expect(await refreshAppEnvironment()).toEqual(expected);
  // The store has to hold the same value that the caller received.
  expect(appEnvironment.get()).toEqual(expected);
});
