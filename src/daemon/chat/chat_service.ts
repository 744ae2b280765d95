import type { ConnectStream } from '../server/connect_stream';
import type { EventHub } from '../server/event_hub';
import { Refusal } from '../server/refusal';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { newId } from '../state/new_id';
import { AgentVoice } from './agent_voice';
import { runScript } from './run_script';
import { type ModelTarget, Turn } from './turn';

export interface ChatRequest {
  requestId: string;
  session: SessionRecord;
  prompt: string;
  model: ModelTarget;
}

export type StopOutcome = 'stopped' | 'not_found';

/** Runs the turns, at most one per session. */
export class ChatService {
  private readonly turns = new Map<string, Turn>();

  constructor(
    private readonly sessions: SessionStore,
    private readonly events: EventHub,
  ) {}

  isBusy(sessionId: string): boolean {
    return this.turns.has(sessionId);
  }

  start(chat: ChatRequest, open: (() => ConnectStream) | null): void {
    const { session } = chat;
    if (this.isBusy(session.sessionId)) {
      throw new Refusal('failed_precondition', 'The session is already answering a message.');
    }
    const turn = new Turn(session, chat.requestId, chat.model, open?.() ?? null, this.events);
    this.turns.set(session.sessionId, turn);
    this.sessions.append(session, {
      id: newId('msg'),
      turnId: turn.id,
      role: 'user',
      content: chat.prompt,
      status: 'completed',
      createdAtUnixMs: turn.startedAtUnixMs,
    });
    void this.run(turn, chat.prompt);
  }

  stop(sessionId: string): StopOutcome {
    const turn = this.turns.get(sessionId);
    if (!turn) return 'not_found';
    turn.stop();
    return 'stopped';
  }

  private async run(turn: Turn, prompt: string): Promise<void> {
    try {
      await turn.emit('turn_started');
      await turn.startStep();
      await runScript(new AgentVoice(turn), prompt);
      this.finish(turn, 'completed');
      await turn.emit('turn_completed');
    } catch (error) {
      const isStopped = turn.signal.aborted;
      this.finish(turn, isStopped ? 'canceled' : 'failed');
      if (!isStopped) await turn.emit('turn_failed', { error: String(error) });
    }
    turn.endStream();
  }

  private finish(turn: Turn, status: 'completed' | 'failed' | 'canceled'): void {
    this.turns.delete(turn.session.sessionId);
    this.sessions.append(turn.session, {
      id: newId('msg'),
      turnId: turn.id,
      role: 'assistant',
      content: turn.parts.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join(''),
      status,
      createdAtUnixMs: Date.now(),
      orderedParts: turn.parts,
      servingProvider: turn.model.provider,
      servingModelId: turn.model.modelId,
    });
  }
}
