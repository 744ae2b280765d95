import { requiredId, trimmedText } from './request_checks';

export const normalizeCutloomTeamId = (input: unknown): string => requiredId(input, 'teamId');

/** A path inside the project group's folder, without what doesn't change its meaning. */
export function normalizeCutloomRelativePath(input: unknown, usual = ''): string {
  const path = trimmedText(input, 'path') || usual;
  if (path === '') throw new Error('path is required');
  if (path.includes('\0')) throw new Error('path must not contain NUL bytes');
  const joined = path.replaceAll('\\', '/');
  if (/^([a-z]:)?\//i.test(joined)) throw new Error('path must be relative to the team directory');
  const segments = joined.split('/');
  if (segments.includes('..')) throw new Error('path must not escape the team directory');
  const kept = segments.filter((segment) => segment !== '' && segment !== '.').join('/');
  if (kept === '') throw new Error('path must not be empty');
  return kept;
}
