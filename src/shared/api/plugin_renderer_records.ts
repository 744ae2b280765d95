/*
 * Describes what is exchanged about a plugin's renderer: a request for its page with the HTML that
 * answers it, and a tool call with its result, both requests naming the renderer by `pluginId` and
 * `rendererId`.
 */
import type { JsonRecord } from './json_record';

export interface PluginRendererAssetInput {
  pluginId: string;
  rendererId: string;
  /** The path of the renderer's page among its assets. */
  entry: string;
}

export interface PluginRendererAsset {
  html: string;
  mime: string;
  rendererId: string;
  pluginId: string;
}

interface PluginRendererContext {
  spaceId?: string | null;
  teamId?: string | null;
  sessionId?: string | null;
}

export interface PluginRendererToolInput {
  pluginId: string;
  rendererId: string;
  toolName: string;
  arguments?: JsonRecord;
  context?: PluginRendererContext;
}

export interface PluginRendererToolResult {
  success: boolean;
  output: unknown;
  errorMessage?: string;
}
