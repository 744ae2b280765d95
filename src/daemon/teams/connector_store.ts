import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { ConnectorEvent, TeamConnectorInput } from '../../shared/api/team_records';
import { MINUTE_MS } from '../../shared/durations';
import { inSystemLanguage } from '../common/language';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';
import { ConnectorEvents } from './connector_events';
import type { StoredTeam } from './team_store';

export type StoredConnector = TeamConnectorInput & {
  id: string;
  /** Callers from outside have to know this; it opens nothing else. Missing as long as it couldn't be stored. */
  webhookSecret?: string;
};

/** Whether the lead is given what comes in. */
export const isListening = ({ enabled, ingressEnabled }: StoredConnector): boolean =>
  enabled && ingressEnabled;

type NewEvent = Omit<ConnectorEvent, 'id' | 'createdAtMs'>;

/** The events that came for a lead within a minute. */
interface Minute {
  since: number;
  count: number;
  refusal?: { event: ConnectorEvent; tell(event: ConnectorEvent): void };
}

const createSecret = () => randomBytes(24).toString('base64url');

/** The links between project groups and channels outside, with a log of what happened on each. */
export class ConnectorStore {
  readonly events: ConnectorEvents;
  private readonly connectors: JsonList<StoredConnector>;
  /** The present one of each connector. */
  private readonly minutes = new Map<string, Minute>();

  constructor(folder: string) {
    this.connectors = new JsonList<StoredConnector>(join(folder, 'team_connectors.json'), {
      noun: { zh: '连接器', en: 'Connector' },
      idOf: ({ id }) => id,
    });
    this.events = new ConnectorEvents(
      join(folder, 'connector_events'),
      join(folder, 'team_connector_events.json'),
    );
    // Those of earlier versions have none.
    for (const connector of this.connectors.items) {
      if (connector.webhookSecret) continue;
      followUp(() => this.connectors.put({ ...connector, webhookSecret: createSecret() }));
    }
    followUp(() => this.events.takeOver());
  }

  list(teamId: string): StoredConnector[] {
    return this.connectors.items.filter((connector) => connector.teamId === teamId);
  }

  find(connectorId: string): StoredConnector | undefined {
    return this.connectors.find(connectorId);
  }

  require(connectorId: string, teamId: string | null = null): StoredConnector {
    return this.connectors.require(
      connectorId,
      (connector) => teamId === null || connector.teamId === teamId,
    );
  }

  save(input: TeamConnectorInput): StoredConnector {
    const stored =
      input.id === undefined
        ? { id: newId('con'), webhookSecret: createSecret() }
        : this.require(input.id, input.teamId);
    const connector = this.connectors.put({ ...stored, ...input, id: stored.id });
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
    this.minutes.delete(connector.id);
    followUp(() => this.events.remove(connector.id));
  }

  forget(team: StoredTeam): void {
    for (const connector of this.list(team.id)) this.remove(connector);
  }

  /** Counts what comes for the lead; answers how much that was within a minute. */
  countCall(connectorId: string): number {
    const now = performance.now();
    const known = this.minutes.get(connectorId);
    const minute = known && now - known.since < MINUTE_MS ? known : { since: now, count: 0 };
    minute.count += 1;
    this.minutes.set(connectorId, minute);
    return minute.count;
  }

  note(connector: StoredConnector, event: NewEvent, isForNobody = false): void {
    this.events.add(connector.id, createEvent(event), isForNobody);
  }

  /** One entry tells of all refusals within a minute: more of them would push out what was taken. */
  noteExcess(connector: StoredConnector, news: NewEvent): void {
    const minute = this.minutes.get(connector.id);
    if (minute?.refusal) {
      minute.refusal.tell({ ...minute.refusal.event, ...news });
      return;
    }
    const event = createEvent(news);
    const tell = this.events.add(connector.id, event);
    if (minute) minute.refusal = { event, tell };
  }
}

const createEvent = (event: NewEvent): ConnectorEvent => ({
  ...event,
  id: newId('evt'),
  createdAtMs: Date.now(),
});
