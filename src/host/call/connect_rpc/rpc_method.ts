/** Calls whose name in the daemon isn't simply the host's name without its ending `Async`. */
const RPC_METHOD: ReadonlyMap<string, string> = new Map([
  ['ListProjectsAsync', 'GetProjects'],
  ['ListSessionsAsync', 'GetSessions'],
]);

/** The daemon's name of a call by the host's name. */
export function rpcNameOf(methodName: string): string {
  return RPC_METHOD.get(methodName) ?? methodName.replace(/Async$/, '');
}
