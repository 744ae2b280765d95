/** Several raw events of the daemon are one kind of event to the host. */
const rawNamesByHubEvent = {
  ProjectEventChanged: [
    'project_changed',
    'framework_introspection_updated',
    'context_updated',
    'tool_started',
    'tool_completed',
    'turn_started',
    'turn_completed',
    'turn_failed',
    'plugin.renderer.updated',
    'plugin_renderer_updated',
  ],
  QueueUpdated: ['queue_updated'],
  BrowserSessionChanged: [
    'browser_session_changed',
    'browser.session',
    'browser_session',
    'browser.session_changed',
  ],
  BrowserRelayUpdated: ['browser.relay_updated', 'browser_relay_updated'],
};

/**
 * Turns the table round for lookup by raw name. A raw name must stand under one hub event only,
 * since a later entry would replace the earlier one.
 */
const hubEventByRawName: ReadonlyMap<string, string> = new Map(
  Object.entries(rawNamesByHubEvent).flatMap(([hubEvent, rawNames]) =>
    rawNames.map((rawName) => [rawName, hubEvent] as const),
  ),
);

/**
 * 'turn_failed' becomes 'ProjectEventChanged'; a name that isn't in the table passes unchanged, so
 * new events still reach their subscribers.
 */
export function hubEventNameOf(rawName: string): string {
  return hubEventByRawName.get(rawName) ?? rawName;
}
