/*
 * Answers what the daemon and its process say about themselves, and hands each opened event stream
 * to daemon.events, without reading the request.
 */
import type { MethodTable, StreamTable } from '../wire/method_table';
import type { Daemon } from './daemon';

export const daemonMethods: MethodTable<Daemon> = {
  GetDaemonInfo: (daemon) => ({
    daemonVersion: daemon.version,
    platform: process.platform,
    processArchitecture: process.arch,
    startedAtUnixMs: daemon.startedAtUnixMs,
  }),
};

export const daemonStreams: StreamTable<Daemon> = {
  StreamEvents: (daemon, _request, open) => daemon.events.add(open()),
};
