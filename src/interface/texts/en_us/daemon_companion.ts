/*
 * English texts for a view of the local daemon: its state, its address, its companions and the way
 * to restart it. A daemon that is connected but silent has its own state and hint, apart from a
 * failed connection, and the hint warns that a restart ends running tasks. The keys must match the
 * Chinese catalog.
 */
import type { daemonCompanion as reference } from '../zh_cn/daemon_companion';

export const daemonCompanion: typeof reference = {
  title: 'Daemon',
  subtitle: 'Communication with the daemon on this device, its status and its companion connections',
  statusTitle: 'Status',
  stateConnected: 'Daemon is running',
  stateConnecting: 'Connecting to the daemon…',
  stateSilent: 'Daemon doesn’t answer',
  silentHint:
    'The connection stands, but the daemon no longer answers. A restart ends the tasks that are running.',
  restart: 'Restart the daemon',
  restarting: 'Restarting…',
  stateError: 'Daemon connection failed',
  checking: 'Checking…',
  connectionInfoTitle: 'Connection',
  connectionInfoDesc: 'Where the daemon runs and which companions are connected on the local network',
  serviceUrl: 'Address',
  lanCompanion: 'Mobile companion (LAN)',
  pairedDevices: 'Paired devices',
  workspaceSettingsTitle: 'Space settings',
  workspaceSettingsDesc: 'Manage models, provider credentials and system options in the space settings',
  openSettings: 'Open space settings',
};
