/*
 * Works out whether the window runs as a test, development or production build, and under which
 * version. A store is filled from the build's constants at once, so readers have a value from the
 * start; a refresh then asks the host and the client and replaces that value. The factory takes
 * its sources as parameters, and the module exports one instance wired to the real ones.
 */
import { atom, readonlyType } from 'nanostores';
import type { AppUpdateClientInfo } from '../../shared/api/app_update_records';
import { getAppUpdateClientInfo } from '../data/app_update_operations';
import { getWindowConfig } from '../data/window_operations';

interface EnvironmentClass {
  env: 'sit' | 'prod';
  isSit: boolean;
  isProd: boolean;
  isDev: boolean;
}

export interface AppEnvironment extends EnvironmentClass {
  version: string;
}

/** A known name decides; otherwise the version does. */
function classifyAppEnvironment(name = '', version = ''): EnvironmentClass {
  const [knownName, versionText] = [name, version].map((text) => text.trim().toLowerCase());
  // 'staging' is no known name, so with version '1-sit' the version decides and gives 'sit'. '
  // PROD ' is known once trimmed and lowered, and wins over '1-dev'.
  const isNamed = ['sit', 'dev', 'prod'].includes(knownName ?? '');
  const source = (isNamed ? knownName : versionText) ?? '';
  const isDev = source.includes('dev');
  // Development implies 'sit', so isSit and isProd are always opposites.
  const isSit = isDev || source.includes('sit');
  return { env: isSit ? 'sit' : 'prod', isSit, isProd: !isSit, isDev };
}

interface AppEnvironmentSurroundings {
  build: { env?: string; version?: string };
  getWindowConfig(): Promise<{ appEnv?: string; appVersion?: string } | null>;
  getClientInfo(): Promise<Pick<AppUpdateClientInfo, 'version'>>;
}

/** Which build this is: known from the build at once, and as the host sees it a moment later. */
export function createAppEnvironment({ build, getWindowConfig, getClientInfo }: AppEnvironmentSurroundings) {
  const describe = (env: string | undefined, version: string): AppEnvironment => ({
    ...classifyAppEnvironment(env, version),
    version,
  });
  const fallbackVersion = build.version || '0.0.1-dev';
  // Classifies the build's own version, not the fallback: without constants this starts as 'prod'
  // while showing '0.0.1-dev', until a refresh classifies that text as development.
  const environment = atom<AppEnvironment>({
    ...classifyAppEnvironment(build.env, build.version),
    version: fallbackVersion,
  });

  return {
    appEnvironment: readonlyType(environment),

    /** Never fails: what the host doesn't say, the build does. */
    async refreshAppEnvironment(): Promise<AppEnvironment> {
      const config = await getWindowConfig().catch(() => null);
      const client = await getClientInfo().catch(() => null);
      // Empty strings are passed over as well, so a host that gives a blank version leaves the
      // choice to the client and then to the build.
      const version = config?.appVersion || client?.version || fallbackVersion;
      const next = describe(config?.appEnv || build.env, version);
      environment.set(next);
      return next;
    },
  };
}

export const { appEnvironment, refreshAppEnvironment } = createAppEnvironment({
  build: { env: import.meta.env?.VITE_APP_ENV, version: import.meta.env?.VITE_APP_VERSION },
  getWindowConfig,
  getClientInfo: getAppUpdateClientInfo,
});
