/*
 * Defines which kinds of connector exist and what each can do. Presets are fixed here, and further
 * kinds come from installed extensions. Several plugin ids can share one messenger kind, so ids
 * are turned into kinds for comparing and turned back into an id for saving.
 */
import type { ExtensionBundle } from '../../../shared/api/extension_records';
import type { ConnectorCapability } from '../../../shared/api/team_records';
import { CORE_EXTENSION_ID } from '../../../shared/core_extension';
import {
  FEISHU_PLUGIN_ID,
  isFeishuPluginId,
  isZuliPluginId,
  ZULI_PLUGIN_ID,
} from '../../data/messenger_robots';
import { extensionWords } from '../../texts/extension_words';
import type { ConnectorTexts } from './connector_texts';

/** `zuli` and `feishu` stand for all ids of their plugins; any other kind is the plugin's id. */
export type ConnectorKind = string;

export const WEBHOOK_PLUGIN_ID = '@tessarin.webhook';
export const RSS_PLUGIN_ID = '@tessarin.rss';

export type ScopeField = keyof ConnectorTexts['scopeFields'];

interface KindRules {
  scopeFields: readonly ScopeField[];
  capabilities: readonly ConnectorCapability[];
}

interface ConnectorPreset extends KindRules {
  kind: ConnectorKind;
  /** Names its texts and its test id. */
  name: keyof ConnectorTexts['presets'];
}

/**
 * The editor draws its switches in this order.
 */
export const CAPABILITIES: readonly ConnectorCapability[] = ['tools', 'ingress', 'reply'];

export const CONNECTOR_PRESETS: readonly ConnectorPreset[] = [
  { kind: 'zuli', name: 'zuli', scopeFields: ['chatId'], capabilities: CAPABILITIES },
  { kind: 'feishu', name: 'feishu', scopeFields: ['chatId'], capabilities: CAPABILITIES },
  { kind: WEBHOOK_PLUGIN_ID, name: 'webhook', scopeFields: ['webhookPath'], capabilities: ['ingress'] },
  { kind: RSS_PLUGIN_ID, name: 'rss', scopeFields: [], capabilities: ['ingress'] },
  { kind: '@tessarin.notion', name: 'notion', scopeFields: ['databaseId'], capabilities: ['tools'] },
  { kind: '@tessarin.github', name: 'github', scopeFields: ['repo'], capabilities: ['tools', 'ingress'] },
];

/** A connector that an installed extension brings. */
export interface InstalledConnectorPlugin {
  id: string;
  name: string;
  capabilities: readonly ConnectorCapability[];
}

/**
 * Expects a kind, not a plugin id: a messenger's id has to go through connectorKindOf first, or
 * nothing is found.
 */
export const findPreset = (kind: ConnectorKind) => CONNECTOR_PRESETS.find((preset) => preset.kind === kind);

/**
 * A missing id becomes the empty kind, which matches no preset.
 */
export function connectorKindOf(pluginId = ''): ConnectorKind {
  if (isZuliPluginId(pluginId)) return 'zuli';
  return isFeishuPluginId(pluginId) ? 'feishu' : pluginId;
}

/** An existing connector keeps the id under which it knows its plugin. */
export function pluginIdForKind(kind: ConnectorKind, currentPluginId?: string): string {
  if (currentPluginId && connectorKindOf(currentPluginId) === kind) return currentPluginId;
  return { zuli: ZULI_PLUGIN_ID, feishu: FEISHU_PLUGIN_ID }[kind] ?? kind;
}

export function capabilitiesOfKind(
  kind: ConnectorKind,
  plugins: readonly InstalledConnectorPlugin[],
): readonly ConnectorCapability[] {
  // A kind that neither list knows, such as that of a removed extension, falls back to tools and
  // ingress.
  const known = findPreset(kind) ?? plugins.find(({ id }) => id === kind);
  return known?.capabilities ?? ['tools', 'ingress'];
}

const hasEntries = (value: unknown): boolean => Array.isArray(value) && value.length > 0;

/**
 * Turns bundles into plugins that can be offered, in their given order. A bundle with tools and
 * event channels gets ['tools', 'ingress']; reply is never derived from a bundle.
 */
export function loadConnectorPlugins(bundles: readonly ExtensionBundle[]): InstalledConnectorPlugin[] {
  const plugins = new Map<string, InstalledConnectorPlugin>();
  for (const bundle of bundles) {
    const { bundleId: id, installed, selected, packageName, tools, messageChannels, eventChannels } = bundle;
    const capabilities: ConnectorCapability[] = [
      ...(hasEntries(tools) ? (['tools'] as const) : []),
      ...([messageChannels, eventChannels].some(hasEntries) ? (['ingress'] as const) : []),
    ];
    // The daemon's own part is no way to the outside.
    const hasOwnPlace = id === CORE_EXTENSION_ID || findPreset(connectorKindOf(id)) !== undefined;
    // Only an explicit false rules a bundle out; a missing flag counts as in use.
    const isInUse = installed !== false && selected !== false;
    // The first usable bundle with an id wins, and later ones don't add to its capabilities.
    if (!id || !isInUse || hasOwnPlace || capabilities.length === 0 || plugins.has(id)) continue;
    plugins.set(id, { id, name: extensionWords(id)?.name ?? (packageName || id), capabilities });
  }
  return [...plugins.values()];
}
