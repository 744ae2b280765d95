import type { MethodTable, StreamTable } from './method_table';

export const daemonMethods: MethodTable = {
  GetDaemonInfo: (daemon) => ({
    daemonVersion: daemon.version,
    platform: process.platform,
    processArchitecture: process.arch,
    startedAtUnixMs: daemon.startedAtUnixMs,
  }),
};

export const daemonStreams: StreamTable = {
  StreamEvents: (daemon, _request, open) => daemon.events.add(open()),
};
