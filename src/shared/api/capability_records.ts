/*
 * Describes what a space offers its agents, as one answer that wraps one snapshot. The snapshot
 * holds a separate list for each kind of capability, from connected data to renderers. Nearly all
 * members are optional, down to the ids of skills and tools, so a reader has to cope with gaps at
 * each level.
 */
import type { ProviderDriverSpec } from './provider_records';

export type RendererPlacement = 'drawer-tab' | 'sidebar' | 'message-block' | 'window';

/** A plugin renderer, as an extension declares it. */
export interface RendererSpec {
  /**
   * The one member that a renderer must have; the rest may be absent.
   */
  id: string;
  pluginId?: string;
  title?: string;
  titleZh?: string;
  icon?: string;
  surface?: 'sandbox-frame' | 'native-webview';
  /** The path of its page inside the extension. */
  entry?: string;
  placements?: RendererPlacement[];
  defaultPlacement?: RendererPlacement;
  match?: {
    schemes?: string[];
    extensions?: string[];
    mimePrefixes?: string[];
    entityTypes?: string[];
  };
  allowedTools?: string[];
  permissions?: string[];
}

export interface CapabilitySkill {
  id?: string;
  name?: string;
  description?: string;
  promptTemplate?: string;
  tags?: string[];
  version?: string;
  enabled?: boolean;
  extensionId?: string;
  targetRoot?: string;
  /**
   * Further members pass the type check, but come out as `unknown`, so their type has to be tested
   * before use. A misspelt name is therefore no compile error here.
   */
  [member: string]: unknown;
}

export interface CapabilityTool {
  id?: string;
  name?: string;
  description?: string;
  category?: string;
  sandboxed?: boolean;
  parametersSchema?: unknown;
  /** Labels come under several names. */
  [member: string]: unknown;
}

export interface ConnectedData {
  id?: string;
  name?: string;
  description?: string;
  uriOrPath?: string;
  status?: string;
  dataType?: string;
  updatedAtUnixMs?: number;
  category?: string;
}

export interface EventSubscription {
  id?: string;
  topicOrRule?: string;
  description?: string;
  active?: boolean;
  subscriptionType?: string;
  createdAtUnixMs?: number;
}

export interface McpServer {
  id?: string;
  name?: string;
  status?: string;
  toolCount?: number;
  tools?: unknown[];
  transport?: string;
  [member: string]: unknown;
}

export interface CapabilityWorkflow {
  id?: string;
  name?: string;
  description?: string;
  status?: string;
  enabled?: boolean;
  lastRunAtUnixMs?: number;
}

/** Everything that the agents of a space can draw on. */
export interface CapabilitySnapshot {
  connectedData?: ConnectedData[];
  eventSubscriptions?: EventSubscription[];
  skills?: CapabilitySkill[];
  mcpServers?: McpServer[];
  workflows?: CapabilityWorkflow[];
  tools?: CapabilityTool[];
  providerDrivers?: ProviderDriverSpec[];
  renderers?: RendererSpec[];
  /**
   * An absent list and an empty one are different values: only the latter can be looped over
   * without a default.
   */
  [member: string]: unknown;
}

export interface SpaceCapabilitiesAnswer {
  /**
   * May be absent or null, and `?.` or `??` covers both.
   */
  snapshot?: CapabilitySnapshot | null;
}
