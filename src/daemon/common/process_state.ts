/**
 * Tells by a system error's code whether a process exists.
 */
export function hasErrorCode(error: unknown, code: string): boolean {
  return error instanceof Error && 'code' in error && error.code === code;
}

export function isProcessAlive(pid: number): boolean {
  try {
    // Signal 0 only checks and ends nothing.
    process.kill(pid, 0);
    return true;
  } catch (error) {
    // EPERM, for instance, means that it exists but belongs to somebody else.
    return !hasErrorCode(error, 'ESRCH');
  }
}
