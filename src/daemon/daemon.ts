import { join } from 'node:path';
import { ChatService } from './chat/chat_service';
import { ProjectStore } from './projects/project_store';
import { EventHub } from './server/event_hub';
import { SessionStore } from './sessions/session_store';
import { SpaceStore } from './spaces/space_store';

/** Everything that the methods and routes work on. */
export class Daemon {
  readonly version = '0.1.0';
  readonly startedAtUnixMs = Date.now();
  readonly events = new EventHub();
  readonly spaces: SpaceStore;
  readonly projects: ProjectStore;
  readonly sessions: SessionStore;
  readonly chats: ChatService;

  constructor(readonly dataDir: string) {
    const folder = join(dataDir, 'daemon');
    this.spaces = new SpaceStore(folder);
    this.projects = new ProjectStore(folder, join(dataDir, 'projects'));
    this.sessions = new SessionStore(folder);
    this.chats = new ChatService(this.sessions, this.events);
  }
}
