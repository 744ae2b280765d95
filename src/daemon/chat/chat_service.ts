import { setTimeout as wait } from 'node:timers/promises';
import { estimateTokens, measureContext } from '../models/context_usage';
import type { CatalogModel } from '../models/model_catalog';
import { followScripts } from '../scripts/follow_scripts';
import { BrokenStream } from '../scripts/script';
import type { ConnectStream } from '../server/connect_stream';
import type { EventHub } from '../server/event_hub';
import { Refusal } from '../server/refusal';
import type { SessionRecord, StoredMessage } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { newId } from '../state/new_id';
import type { UsageLog } from '../usage/usage_log';
import { AgentVoice, type VoiceServices } from './agent_voice';
import type { ChatMessage } from './chat_message';
import { type Steer, Turn, type TurnEnd } from './turn';

/**
 * A window takes a turn on the event stream for its own as long as the turn's stream is open, so the end
 * has to reach it there first.
 */
const ANNOUNCEMENT_LEAD_MS = 20;

export interface ChatRequest {
  requestId: string;
  session: SessionRecord;
  message: ChatMessage;
  model: CatalogModel;
  /** The model group that was asked for and is gone. */
  missingGroupId?: string | null;
  inputMode: 'start' | 'queue';
}

export interface EndedTurn {
  session: SessionRecord;
  end: TurnEnd;
  /** Messages sent into the turn that the agent did not come to. */
  leftSteers: Steer[];
}

interface Services extends VoiceServices {
  sessions: SessionStore;
  events: EventHub;
  usage: UsageLog;
}

/** Runs the turns, at most one per session. A turn goes on when its caller has left. */
export class ChatService {
  private readonly turns = new Map<string, Turn>();
  private readonly latestTurns = new Map<string, Turn>();

  constructor(
    private readonly services: Services,
    /** Runs after every turn, once the session is free again. */
    private readonly onTurnEnd: (turn: EndedTurn) => void,
  ) {}

  isBusy(session: SessionRecord): boolean {
    return this.turns.has(session.sessionId);
  }

  refuseWhileBusy(session: SessionRecord): void {
    if (!this.isBusy(session)) return;
    throw new Refusal('aborted', '[SESSION_BUSY] The session already has an active turn.');
  }

  /** The turn that the session runs now, else the last one since the daemon started. */
  latestTurn(session: SessionRecord): { turn: Turn; isRunning: boolean } | null {
    const turn = this.latestTurns.get(session.sessionId);
    return turn ? { turn, isRunning: this.turns.get(session.sessionId) === turn } : null;
  }

  /** The answer that is still being given, in the form of a stored message. */
  draftOf(session: SessionRecord): StoredMessage | null {
    const turn = this.turns.get(session.sessionId);
    if (!turn || turn.parts.length === 0) return null;
    return {
      ...this.describeAnswer(turn, 'running'),
      id: `draft-${turn.id}`,
      seq: this.services.sessions.history(session).nextSeq,
      metadataJson: '{"streaming":true}',
    };
  }

  start(chat: ChatRequest, open: (() => ConnectStream) | null): Turn {
    const { session, model } = chat;
    this.refuseWhileBusy(session);
    const turn = new Turn(session, chat.requestId, model, open?.() ?? null, this.services.events);
    this.turns.set(session.sessionId, turn);
    this.latestTurns.set(session.sessionId, turn);
    turn.done = this.run(turn, chat);
    return turn;
  }

  /** Stops the session's turn; a request id that names another one stops nothing. */
  async stop(session: SessionRecord, requestId: string | null): Promise<boolean> {
    const turn = this.turns.get(session.sessionId);
    if (!turn || (requestId !== null && requestId !== turn.requestId && requestId !== turn.id)) return false;
    turn.stop();
    await turn.done;
    return true;
  }

  /** Sends a message into the running turn, which takes it at its next step. */
  steer(session: SessionRecord, message: ChatMessage, source: string): Steer | null {
    const turn = this.turns.get(session.sessionId);
    if (!turn) return null;
    const steer: Steer = {
      steerId: newId('steer'),
      message,
      source,
      createdAtUnixMs: Date.now(),
    };
    turn.waitingSteers.push(steer);
    void turn.emit('steer_pending', describeSteer(steer));
    return steer;
  }

  /** Keeps what the running turns have said so far; for the end of the daemon. */
  close(): void {
    for (const turn of this.turns.values()) this.storeAnswer(turn, 'canceled');
  }

  private async run(turn: Turn, chat: ChatRequest): Promise<TurnEnd> {
    try {
      await this.follow(turn, chat);
    } catch (error) {
      return turn.signal.aborted ? this.end(turn, 'canceled') : this.end(turn, 'failed', error);
    }
    return this.end(turn, 'completed');
  }

  private async follow(turn: Turn, chat: ChatRequest): Promise<void> {
    const voice = new AgentVoice(turn, this.services);
    this.storeMessage(turn, chat.message, { inputMode: chat.inputMode });
    await turn.emit('turn_started');
    if (chat.missingGroupId) {
      const groupFallbackApplied = { requestedGroupId: chat.missingGroupId, reason: 'group_deleted' };
      await turn.emit('group_fallback_applied', { groupFallbackApplied });
    }
    await turn.startStep();
    await followScripts(voice, chat.message);

    for (let steer = turn.waitingSteers.shift(); steer; steer = turn.waitingSteers.shift()) {
      this.storeAnswer(turn, 'completed');
      this.storeMessage(turn, steer.message, {
        inputMode: 'steer',
        steerId: steer.steerId,
        source: steer.source,
      });
      await turn.emit('turn_steered', describeSteer(steer));
      await turn.startStep();
      await followScripts(voice, steer.message);
    }
  }

  private async end(turn: Turn, end: TurnEnd, error?: unknown): Promise<TurnEnd> {
    const { sessions, usage } = this.services;
    const { session, model } = turn;
    const message = error instanceof Error ? error.message : String(error);
    const leftSteers = turn.waitingSteers.splice(0);
    this.storeAnswer(turn, end, end === 'failed' ? message : undefined);
    this.turns.delete(session.sessionId);
    for (const task of this.services.tasks.abandon(({ turnId }) => turnId === turn.id)) {
      turn.announce('task.updated', task);
    }

    const history = sessions.history(session);
    const contextUsage = measureContext(model, history, { text: '', attachmentCount: 0 });
    usage.add(turn, end, history, contextUsage);
    if (leftSteers.length > 0) {
      const steerIds = leftSteers.map((steer) => steer.steerId);
      void turn.emit('steer_pending_cleared', { steerIds, recycledToQueue: true });
    }
    if (end === 'completed') {
      void turn.emit('turn_completed', { completed: { status: end }, contextUsage });
    } else if (end === 'canceled') {
      // The caller learns of the stop from its own request; a completion here would contradict it.
      turn.announce('turn_completed', { completed: { status: end }, contextUsage });
    } else if (error instanceof BrokenStream) {
      turn.announce('turn_failed', { error: message, contextUsage });
    } else {
      void turn.emit('turn_failed', { error: message, contextUsage });
    }
    this.onTurnEnd({ session, end, leftSteers });
    await wait(ANNOUNCEMENT_LEAD_MS);
    turn.endStream(error instanceof BrokenStream ? error.reason : undefined);
    return end;
  }

  private storeMessage(
    turn: Turn,
    message: ChatMessage,
    origin: Pick<StoredMessage, 'inputMode' | 'steerId' | 'source'>,
  ): void {
    const metadata = {
      ...(message.contentParts ? { contentParts: message.contentParts } : {}),
      ...(origin.inputMode === 'steer' ? { steer: true, ...origin } : {}),
    };
    this.services.sessions.append(turn.session, {
      id: newId('msg'),
      turnId: turn.id,
      role: 'user',
      content: message.text,
      status: 'completed',
      createdAtUnixMs: Date.now(),
      metadataJson: JSON.stringify(metadata),
      ...origin,
    });
  }

  private storeAnswer(turn: Turn, status: TurnEnd, error?: string): void {
    if (turn.parts.length === 0 && error === undefined) return;
    const answer = this.describeAnswer(turn, status);
    const metadata = { ...this.describeUsage(turn, answer.content), ...(error !== undefined && { error }) };
    this.services.sessions.append(turn.session, {
      ...answer,
      id: newId('msg'),
      metadataJson: JSON.stringify(metadata),
    });
    turn.parts = [];
  }

  /** What the model would have counted. */
  private describeUsage({ model, session }: Turn, answer: string): object {
    const history = this.services.sessions.history(session);
    const { usedTokens, breakdown } = measureContext(model, history, { text: '', attachmentCount: 0 });
    return {
      providerName: model.providerInstanceId,
      modelId: model.modelId,
      promptTokens: usedTokens,
      completionTokens: estimateTokens(answer),
      systemTokens: breakdown?.system?.count,
      historyTokens: breakdown?.history?.count,
      toolTokens: breakdown?.tools?.count,
    };
  }

  private describeAnswer(turn: Turn, status: StoredMessage['status']): Omit<StoredMessage, 'id' | 'seq'> {
    const texts = turn.parts.map((part) => (part.type === 'text' ? part.text : ''));
    return {
      turnId: turn.id,
      role: 'assistant',
      content: texts.join(''),
      status,
      createdAtUnixMs: Date.now(),
      orderedParts: turn.parts.map((part) =>
        part.type === 'tool' && part.status === 'running' && status !== 'running'
          ? { ...part, status: 'canceled' }
          : part,
      ),
      servingProvider: turn.model.providerInstanceId,
      servingModelId: turn.model.modelId,
    };
  }
}

function describeSteer({ steerId, message, source, createdAtUnixMs }: Steer): object {
  return { steerId, steerContent: message.text, source, createdAtUnixMs, inputMode: 'steer' };
}
