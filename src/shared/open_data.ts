/** The application's own files and folders in its data folder; the empty name stands for that folder itself. */
const ownAreas = new Set([
  '',
  'agents',
  'attachments',
  'bin',
  'browser',
  'browser-relay-extension',
  'core',
  'logs',
  'plugin',
  'runtime',
  'stand-in',
  'update-staging',
  'vault_metadata.json',
]);

/**
 * Whether something in the application's data folder, given by the names that lead there, is the user's and the agents'.
 * All else there is the application's own: keys, tokens, conversations, the interface itself. `named` leads to the folder
 * that the environment names for projects.
 */
export function isOpenData(names: readonly string[], named: readonly string[] | undefined): boolean {
  const [area = '', owner] = names;
  if (area === 'projects' || (area === 'agents' && owner)) return true;
  return named !== undefined && !ownAreas.has(area) && named.every((name, index) => name === names[index]);
}
