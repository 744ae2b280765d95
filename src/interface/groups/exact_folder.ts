/** The path as typed where there is such a folder: its name may end in a blank. Else without what came along with a copy. */
export async function exactFolder(
  typed: string,
  isDirectory: (path: string) => Promise<boolean>,
): Promise<string> {
  const path = typed.trim();
  return path !== typed && path !== '' && (await isDirectory(typed).catch(() => false)) ? typed : path;
}
