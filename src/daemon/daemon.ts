/*
 * Builds the stores and services of one data directory and holds them together, so that methods
 * and routes can reach them through a single object. Most of them share the state folder, while
 * attachments and projects have folders beside it. Chats and queues get the daemon itself and
 * reach the other parts, and each other, through it.
 */
import { join } from 'node:path';
import { ApprovalDesk } from './approvals/approval_desk';
import { AttachmentStore } from './attachments/attachment_store';
import { ChatService } from './chat/chat_service';
import { ProjectEvents } from './projects/project_events';
import { ProjectStore } from './projects/project_store';
import { QueueService } from './queue/queue_service';
import { QueueStore } from './queue/queue_store';
import { EventHub } from './server/event_hub';
import type { SessionRecord } from './sessions/session_records';
import { SessionStore } from './sessions/session_store';
import { SpaceSettings } from './settings/space_settings';
import { SpaceStore } from './spaces/space_store';
import { ArtifactStore } from './tools/artifact_store';
import { UsageLog } from './usage/usage_log';
import { VaultStore } from './vault/vault_store';

/** Inside the data directory; the real daemon keeps its state elsewhere, so the two never meet. */
export const STATE_FOLDER = 'stand-in';

/** Everything that the methods and routes work on. */
export class Daemon {
  readonly version = '0.1.0';
  readonly startedAtUnixMs = Date.now();
  /**
   * This has to stay above `projectEvents`: fields are set in the order they are written, and that
   * one is given the hub at once.
   */
  readonly events = new EventHub();
  readonly approvals = new ApprovalDesk();
  readonly projectEvents = new ProjectEvents(this.events);
  readonly artifacts: ArtifactStore;
  readonly attachments: AttachmentStore;
  readonly chats: ChatService;
  readonly projects: ProjectStore;
  readonly queues: QueueService;
  readonly sessions: SessionStore;
  readonly settings: SpaceSettings;
  readonly spaces: SpaceStore;
  readonly usage: UsageLog;
  readonly vault: VaultStore;

  constructor(readonly dataDir: string) {
    const folder = join(dataDir, STATE_FOLDER);
    this.artifacts = new ArtifactStore(join(folder, 'artifacts'));
    this.attachments = new AttachmentStore(join(dataDir, 'attachments'));
    this.projects = new ProjectStore(folder, join(dataDir, 'projects'));
    this.sessions = new SessionStore(folder);
    this.settings = new SpaceSettings(folder);
    this.spaces = new SpaceStore(folder);
    this.usage = new UsageLog(folder);
    this.vault = new VaultStore(folder);
    // The queues don't exist yet at this point. The arrow function looks them up only when a turn
    // ends, so the two services can be built one after the other although each needs the other.
    this.chats = new ChatService(this, (turn) => this.queues.handleTurnEnd(turn));
    this.queues = new QueueService(this, new QueueStore(folder));
  }

  /** Removes a session with everything that belongs to it. */
  removeSession(session: SessionRecord): void {
    // The session's own record goes last. If one of the first two steps throws, the record is
    // still there.
    this.queues.drop(session);
    this.attachments.removeSession(session.sessionId);
    this.sessions.remove(session);
  }
}
