import { spawnSync } from 'node:child_process';

/**
 * The environment for a browser. On Linux it dies of a file's name that has letters for which the system's language has
 * no signs, and a language that isn't installed has signs for English alone. Its own texts stay in the user's language.
 */
export function browserEnvironment(
  environment: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
): NodeJS.ProcessEnv {
  if (platform !== 'linux') return environment;
  const { status, stdout } = spawnSync('locale', ['charmap'], { env: environment, encoding: 'utf8' });
  if (status !== 0 || /utf-?8/i.test(stdout)) return environment;
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = environment;
  return { ...environment, LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG };
}
