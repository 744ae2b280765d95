/*
 * Translates between a stored connector and the flat form of the editor, in both directions.
 * Reading splits the scope into members with their own fields and a JSON text for the rest;
 * building joins the two again. Both sides ask the same function which members have fields, so
 * that nothing is shown twice or lost on the way.
 */
import { completeAddress } from '../../../shared/addresses';
import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { textOrEmpty } from '../../../shared/api/json_value';
import type {
  ConnectorCapability,
  TeamConnector,
  TeamConnectorInput,
} from '../../../shared/api/team_records';
import { connectorInput } from '../job_inputs';
import {
  type ConnectorKind,
  capabilitiesOfKind,
  connectorKindOf,
  findPreset,
  pluginIdForKind,
  RSS_PLUGIN_ID,
  type ScopeField,
  WEBHOOK_PLUGIN_ID,
} from './connector_kinds';
import { getConnectorTexts } from './connector_texts';

export interface ConnectorForm {
  kind: ConnectorKind;
  name: string;
  feedUrl: string;
  filterKey: string;
  identity: string;
  scope: Readonly<Record<ScopeField, string>>;
  /** Everything else of the scope, as JSON. */
  scopeText: string;
  enabled: boolean;
  ingressEnabled: boolean;
  capabilities: readonly ConnectorCapability[];
}

/** The members of the scope that have fields of their own. */
function fieldsOfKind(kind: ConnectorKind): readonly string[] {
  return [
    ...(findPreset(kind)?.scopeFields ?? []),
    ...(kind === RSS_PLUGIN_ID ? ['feedUrl'] : []),
    ...(kind === RSS_PLUGIN_ID || kind === WEBHOOK_PLUGIN_ID ? ['filterKey'] : []),
  ];
}

/**
 * Without a connector it gives the defaults: the kind 'zuli', switched on, with that preset's
 * capabilities.
 */
export function readConnectorForm(connector?: TeamConnector): ConnectorForm {
  const kind = connector ? connectorKindOf(connector.pluginId) : 'zuli';
  const scope = recordOf(connector?.scopeConfig);
  const ownFields = fieldsOfKind(kind);
  // For a webhook with { filterKey: 'a', x: 1 } only x is left for the JSON text.
  const rest = Object.entries(scope).filter(([name]) => !ownFields.includes(name));
  return {
    kind,
    name: connector?.name ?? '',
    feedUrl: textOrEmpty(scope.feedUrl),
    filterKey: textOrEmpty(scope.filterKey),
    identity: connector?.identityId ?? '',
    scope: {
      chatId: textOrEmpty(scope.chatId),
      webhookPath: textOrEmpty(scope.webhookPath),
      repo: textOrEmpty(scope.repo),
      databaseId: textOrEmpty(scope.databaseId),
    },
    scopeText: rest.length > 0 ? JSON.stringify(Object.fromEntries(rest), null, 2) : '',
    enabled: connector?.enabled ?? true,
    ingressEnabled: connector?.ingressEnabled ?? true,
    capabilities: connector?.capabilities ?? capabilitiesOfKind(kind, []),
  };
}

function buildScope({ kind, scopeText, scope, feedUrl, filterKey }: ConnectorForm): JsonRecord {
  // Broken syntax throws the parser's own error; blank text means an empty scope.
  const written: unknown = scopeText.trim() ? JSON.parse(scopeText) : {};
  if (!isRecord(written)) throw new Error(getConnectorTexts().scopeNotObject);
  const entered: Readonly<Record<string, string>> = {
    ...scope,
    feedUrl: completeAddress(feedUrl),
    filterKey,
  };
  // Limited to the fields of this kind, so text left over from another kind isn't saved.
  const fields = fieldsOfKind(kind).map((name) => [name, entered[name]?.trim() ?? ''] as const);
  const result = { ...written };
  // The fields win over the JSON text. An emptied field removes its member, even if the text names
  // it.
  for (const [name, text] of fields) {
    if (text) result[name] = text;
    else delete result[name];
  }
  return result;
}

/** Throws with what is wrong with the scope. */
export function buildConnectorInput(
  teamId: string,
  form: ConnectorForm,
  identityId: string | null,
  connector?: TeamConnector,
): TeamConnectorInput {
  // The stored connector comes first, so its id and other members survive while the form's values
  // replace the rest.
  return connectorInput(teamId, {
    ...connector,
    pluginId: pluginIdForKind(form.kind, connector?.pluginId),
    name: form.name.trim(),
    scopeConfig: buildScope(form),
    enabled: form.enabled,
    ingressEnabled: form.ingressEnabled && form.capabilities.includes('ingress'),
    capabilities: [...form.capabilities],
    identityId,
  });
}
