import type { EventHub } from '../server/event_hub';
import { newId } from '../state/new_id';

const KEPT_EVENTS = 5;

export interface ProjectEvent {
  id: string;
  projectId: string;
  entityType: string;
  entityId: string;
  operation: string;
  timestampUnixMs: number;
}

/** The latest changes of each project, which are announced as they happen. */
export class ProjectEvents {
  private readonly latest: ProjectEvent[] = [];

  constructor(private readonly events: EventHub) {}

  add(change: Pick<ProjectEvent, 'projectId' | 'entityType' | 'entityId' | 'operation'>): void {
    const event: ProjectEvent = { id: newId('evt'), ...change, timestampUnixMs: Date.now() };
    this.latest.push(event);
    if (this.latest.length > 200) this.latest.shift();
    this.events.publish('project_changed', { event: 'project_changed', ...event });
  }

  list(projectId: string | null, limit: number | null): object {
    const events = this.latest.filter((event) => projectId === null || event.projectId === projectId);
    const count = Math.min(KEPT_EVENTS, Math.max(1, limit ?? KEPT_EVENTS));
    return { projectId, bufferCapacity: KEPT_EVENTS, events: events.slice(-count).reverse() };
  }
}
