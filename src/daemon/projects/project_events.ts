import type { ProjectEvent, RecentProjectEvents } from '../../shared/api/project_records';
import { MODELS_FOUND } from '../../shared/api/provider_records';
import { GW_RECENT_EVENTS_CAPACITY } from '../../shared/api/resource_records';
import { newId } from '../state/new_id';
import type { EventHub } from '../wire/event_hub';
import type { ProjectRecord } from './project_store';

/** Enough for every project to have its latest changes among them. */
const KEPT_EVENTS = 200;

/** The latest changes of the projects, which are announced as they happen. */
export class ProjectEvents {
  private readonly latest: ProjectEvent[] = [];

  constructor(private readonly events: EventHub) {}

  add(project: ProjectRecord, operation: string): void {
    const entity = { entityType: 'project', entityId: project.id, project: { ...project } };
    this.announce({ ...entity, action: operation, projectId: project.id });
  }

  /** A change of a project group, or of one of its documents. */
  addOfTeam(team: { id: string; spaceId: string }, action: string, entityId = team.id): void {
    const { id, spaceId } = team;
    this.announce({ action, teamId: id, projectId: id, spaceId, entityType: 'team', entityId });
  }

  /** Services have told their first models: of no project, so it isn't kept. */
  tellOfModels(): void {
    this.events.publish('project_changed', { event: 'project_changed', action: MODELS_FOUND });
  }

  private announce(change: ProjectEvent & { action: string }): void {
    const event: ProjectEvent = {
      ...change,
      id: newId('evt'),
      event: 'project_changed',
      operation: change.action,
      timestampUnixMs: Date.now(),
    };
    this.latest.push(event);
    if (this.latest.length > KEPT_EVENTS) this.latest.shift();
    this.events.publish('project_changed', event);
  }

  /** The newest first. */
  list(projectId: string | null, limit: number | null): RecentProjectEvents {
    const events = this.latest.filter((event) => projectId === null || event.projectId === projectId);
    const count = Math.min(GW_RECENT_EVENTS_CAPACITY, Math.max(1, limit ?? GW_RECENT_EVENTS_CAPACITY));
    return { projectId, bufferCapacity: GW_RECENT_EVENTS_CAPACITY, events: events.slice(-count).reverse() };
  }
}
