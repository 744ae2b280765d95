import { join } from 'node:path';
import type { ConnectorEvent, TeamConnector, TeamConnectorInput } from '../../shared/api/team_records';
import { inSystemLanguage } from '../common/language';
import { followUp } from '../state/follow_up';
import type { OnDamaged } from '../state/json_file';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';
import type { StoredTeam } from './team_store';

const KEPT_EVENTS = 100;

type StoredConnector = TeamConnector & TeamConnectorInput & { id: string };
type StoredEvent = ConnectorEvent & { connectorId: string };

/** What links the project groups to channels outside, with a log of what happened on each. */
export class ConnectorStore {
  private readonly connectors: JsonList<StoredConnector>;
  private readonly events: JsonList<StoredEvent>;

  constructor(folder: string, onDamaged: OnDamaged) {
    const idOf = ({ id }: { id: string }) => id;
    this.connectors = new JsonList<StoredConnector>(join(folder, 'team_connectors.json'), {
      noun: { zh: '连接器', en: 'Connector' },
      idOf,
    });
    this.events = new JsonList<StoredEvent>(join(folder, 'team_connector_events.json'), {
      noun: { zh: '事件', en: 'Event' },
      idOf,
      onDamaged,
    });
  }

  list(teamId: string): StoredConnector[] {
    return this.connectors.items.filter((connector) => connector.teamId === teamId);
  }

  require(connectorId: string, teamId: string | null = null): StoredConnector {
    return this.connectors.require(
      connectorId,
      (connector) => teamId === null || connector.teamId === teamId,
    );
  }

  save(input: TeamConnectorInput): StoredConnector {
    const stored = input.id === undefined ? { id: newId('con') } : this.require(input.id, input.teamId);
    const connector = this.connectors.put({
      ...stored,
      ...input,
      id: stored.id,
      webhookUrl: `/api/v1/teams/connectors/${stored.id}/webhook`,
      mountedTools: [],
    });
    const change =
      input.id === undefined
        ? { eventType: 'connector.created', summary: inSystemLanguage({ zh: '已创建', en: 'Created' }) }
        : { eventType: 'connector.updated', summary: inSystemLanguage({ zh: '已修改', en: 'Changed' }) };
    const actor = { actorKind: 'user', actorName: inSystemLanguage({ zh: '你', en: 'You' }) };
    followUp(() => this.note(connector, { direction: 'action', ...change, ...actor }));
    return connector;
  }

  remove(connector: StoredConnector): void {
    this.connectors.removeWhere((other) => other === connector);
    followUp(() => this.events.removeWhere((event) => event.connectorId === connector.id));
  }

  forget(team: StoredTeam): void {
    for (const connector of this.list(team.id)) this.remove(connector);
  }

  /** The newest first. */
  eventsOf(connector: StoredConnector): StoredEvent[] {
    return this.events.items.filter((event) => event.connectorId === connector.id).reverse();
  }

  note(connector: StoredConnector, event: Omit<ConnectorEvent, 'id' | 'createdAtMs'>): StoredEvent {
    const noted = this.events.put({
      ...event,
      id: newId('evt'),
      connectorId: connector.id,
      createdAtMs: Date.now(),
    });
    const outdated = new Set(this.eventsOf(connector).slice(KEPT_EVENTS));
    this.events.removeWhere((other) => outdated.has(other));
    return noted;
  }
}
