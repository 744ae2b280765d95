/** Fails where the daemon has refused a change: in its words, else in the given ones. */
export function requireSuccess(
  { success, errorMessage }: { success?: boolean; errorMessage?: string },
  failedText: string,
): void {
  if (!success) throw new Error(errorMessage || failedText);
}
