import { type JsonRecord, recordOf, recordsOf } from '../../shared/api/json_record';
import { type ChatStreamEnvelope, normalizeAgUiStreamEvent } from '../../shared/api/sessions/types';
import type { Team } from '../../shared/api/team_records';
import { DaemonClient } from './daemon_client';
import type { TestDaemon } from './start_daemon';

/** An event as a window gets it, and what the history held once it had come. */
export interface RecordedStep {
  envelope: Extract<ChatStreamEnvelope, { type: 'event' }>;
  stored: readonly JsonRecord[];
}

export interface RecordedRun {
  sessionId: string;
  steps: readonly RecordedStep[];
}

/** Talks to the members of a project group and records what a window would see of it. */
export class GroupRecorder {
  private readonly client: DaemonClient;

  constructor(daemon: TestDaemon) {
    this.client = new DaemonClient(daemon);
  }

  /** A group of two agents, the first of whom leads it. */
  async createGroup(assetFolder: string): Promise<Team> {
    const { id: teamId } = await this.post('create', { title: 'Press', assetFolder });
    let members: JsonRecord[] = [];
    for (const id of ['ada', 'ben']) {
      await this.client.callRoute('/api/agents/save', { agent: { id, name: id } });
      const team = await this.post('member/add', { teamId, agentId: id, title: `${id}'s post` });
      members = recordsOf(team.members);
    }
    return { id: '', ...(await this.post('member/lead', { teamId, memberId: members[0]?.id })) };
  }

  private post(action: string, request: object): Promise<JsonRecord> {
    return this.client.callRoute(`/api/v1/teams/${action}`, request);
  }

  /** Says something into the member's running turn. */
  steer(team: Team, memberId: string, message: string): Promise<JsonRecord> {
    return this.post('message', { teamId: team.id, memberId, message, mode: 'steer' });
  }

  /** Records a turn from its first message to its end; `react` may answer its events. */
  async record(
    team: Team,
    memberId: string,
    message: string,
    react: (event: JsonRecord) => unknown = () => undefined,
  ): Promise<RecordedRun> {
    const events = this.client.stream('StreamEvents', {});
    const first = events.next();
    const said = { teamId: team.id, memberId, message, mode: 'queue' };
    const { sessionId } = await this.post('message', said);
    const steps: RecordedStep[] = [];
    for (let frame = await first; !frame.done; frame = await events.next()) {
      const data = recordOf(frame.value.data);
      if (data.sessionId !== sessionId || typeof data.eventType !== 'string') continue;
      await react(data);
      const agentId = team.members?.find(({ id }) => id === memberId)?.agentId;
      const history = await this.client.call('GetSessionHistory', { sessionId, projectId: agentId });
      steps.push({
        envelope: {
          requestId: `team:${sessionId}`,
          sessionId: String(sessionId),
          type: 'event',
          event: normalizeAgUiStreamEvent(data),
        },
        stored: recordsOf(history.messages),
      });
      if (data.eventType === 'turn_completed' || data.eventType === 'turn_failed') break;
    }
    await events.return(undefined);
    return { sessionId: String(sessionId), steps };
  }
}
