import type { AppEnvironment } from '../bizservice/window/window_binding';

export interface EnvironmentHints {
  environment: NodeJS.ProcessEnv;
  executablePath: string;
  applicationPath: string;
  workingDirectory: string;
}

/** "dev" only ever comes from the setting; a version or folder that speaks of tests gives "sit". */
export function resolveAppEnv(version: string | undefined, hints: EnvironmentHints): AppEnvironment {
  const setting = hints.environment.TESSARIN_ENV?.trim().toLowerCase();
  if (setting === 'sit' || setting === 'prod' || setting === 'dev') return setting;
  const words = [version ?? '', hints.executablePath, hints.applicationPath, hints.workingDirectory]
    .join(' ')
    .toLowerCase();
  return words.includes('sit') || words.includes('dev') ? 'sit' : 'prod';
}
