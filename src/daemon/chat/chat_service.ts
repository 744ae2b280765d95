import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../../shared/api/failure';
import { parseRecord } from '../../shared/api/json_record';
import type { MentionedFile } from '../attachments/mentioned_files';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import type { ChosenModel } from '../models/choose_model';
import { estimateTokens, measureContext, NO_DRAFT } from '../models/context_usage';
import type { ProviderStore } from '../providers/provider_store';
import {
  type NewMessage,
  type SessionHistory,
  type SessionRecord,
  type StoredMessage,
  textOfParts,
} from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { followUp } from '../state/follow_up';
import { newId } from '../state/new_id';
import { RecentMap } from '../state/recent_map';
import type { Unwritten } from '../state/unwritten';
import type { StoredTask } from '../tasks/task_store';
import type { ConnectStream } from '../wire/connect_stream';
import type { EventHub } from '../wire/event_hub';
import { type ActionServices, AgentActions } from './agent_actions';
import { Arrivals } from './arrivals';
import { BrokenStream } from './broken_stream';
import type { ChatMessage } from './chat_message';
import { taskResultMessage } from './task_result';
import { type ServiceCall, type Steer, Turn, type TurnEnd } from './turn';
import { type Unfinished, UnfinishedAnswers } from './unfinished_answers';
import { GivenUp } from './what_was_said';

/**
 * A window takes a turn on the event stream for its own as long as the turn's stream is open, so the end
 * has to reach it there first.
 */
const ANNOUNCEMENT_LEAD_MS = 20;

/** Each holds what its model was given. */
const MOST_LATEST_TURNS = 100;

const KEEPING_PERIOD_MS = 1000;
/** Writing down a long answer takes long, and nothing else happens meanwhile: so much more time is left for the rest. */
const KEEPING_PAUSE_FACTOR = 20;

const brokenOff = {
  zh: '守护进程在回答结束之前中断了。',
  en: 'The daemon broke down before the answer was finished.',
};

const leftOff = {
  zh: '应用在回答结束之前退出了。',
  en: 'The application ended before the answer was finished.',
};

interface ChatRequest {
  requestId: string;
  session: SessionRecord;
  message: ChatMessage;
  chosen: ChosenModel;
  inputMode: 'start' | 'queue';
  /** Why no model can answer. */
  refusal?: unknown;
}

export interface EndedTurn {
  session: SessionRecord;
  end: TurnEnd;
  /** Messages sent into the turn that the agent did not come to. */
  leftSteers: Steer[];
}

/** Gives the answers of one turn, each to the latest message that the session has stored. */
export interface Answers {
  answer(message: ChatMessage): Promise<void>;
}

/** As it is kept with the answer. */
interface Failure {
  error: string;
  /** Null while the question still waits for its answer. */
  abandonment?: GivenUp['abandonment'] | null;
}

interface Services extends ActionServices {
  /** Another choice where scripts would answer only for want of a model; null where they are wanted. */
  chooseAwaited(chosen: ChosenModel): Promise<ChosenModel> | null;
  beginAnswers(turn: Turn, actions: AgentActions): Answers;
  keepMentionedFiles(session: SessionRecord, message: ChatMessage): MentionedFile[];
  providers: ProviderStore;
  sessions: SessionStore;
  events: EventHub;
  queues: {
    /** Fails as long as it can't be written down. */
    save(): void;
  };
  unwritten: Unwritten;
  /** Refuses what would begin new work where the user has switched that off. */
  refuseNewWork(session: SessionRecord): void;
  /** Counts what each turn has taken. */
  usage: {
    add(turn: Turn, end: TurnEnd, history: SessionHistory, usage: ReturnType<typeof measureContext>): void;
    addCall(session: SessionRecord, call: ServiceCall): void;
  };
}

/** Runs the turns, at most one per session. A turn goes on when its caller has left. */
export class ChatService {
  readonly arrivals = new Arrivals();
  private readonly turns = new Map<string, Turn>();
  private readonly latestTurns = new RecentMap<Turn>(MOST_LATEST_TURNS, (sessionId) =>
    this.turns.has(sessionId),
  );
  private readonly unfinished: UnfinishedAnswers;

  constructor(
    private readonly services: Services,
    /** Runs after every turn, once the session is free again. */
    private readonly onTurnEnd: (turn: EndedTurn) => void,
    folder: string,
  ) {
    this.unfinished = new UnfinishedAnswers(join(folder, 'unfinished'));
  }

  isBusy(session: SessionRecord): boolean {
    return this.turns.has(session.sessionId);
  }

  running(): readonly Turn[] {
    return [...this.turns.values()];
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

  /** The answer that is still being given, in the form of stored messages. */
  draftOf(session: SessionRecord): StoredMessage[] {
    const turn = this.turns.get(session.sessionId);
    if (!turn) return [];
    const answer: NewMessage = {
      ...this.describeAnswer(turn, 'running'),
      id: `draft-${turn.id}`,
      metadataJson: '{"streaming":true}',
    };
    const { nextSeq } = this.services.sessions.history(session);
    const messages = [answer, ...turn.endedTasks.map(taskResultMessage)];
    return messages.map((message, index) => ({ ...message, seq: nextSeq + index }));
  }

  start(chat: ChatRequest, open: (() => ConnectStream) | null): Turn {
    const { session, chosen } = chat;
    this.refuseWhileBusy(session);
    const { events, sessions } = this.services;
    this.services.refuseNewWork(session);
    // A turn in a conversation that can't be read could not even end.
    const { messages } = sessions.history(session);
    const message = keepOrigin(chat.message, messages);
    // Whoever has something read once more is there.
    const isUnattended = chat.message.isUnattended ?? chat.message.origin !== undefined;
    const { isJob } = message;
    const turn = new Turn(session, chat.requestId, chosen, events, message.origin, isUnattended, isJob);
    turn.refusal = chat.refusal;
    // Refused at once where it can't be kept: an answer to it would have lost its question.
    this.services.unwritten.saveAll();
    this.services.unwritten.save(session.sessionId);
    this.storeMessage(turn, message, { inputMode: chat.inputMode });
    if (open) turn.openStream(open());
    this.turns.set(session.sessionId, turn);
    this.latestTurns.set(session.sessionId, turn);
    turn.done = this.run(turn, chat);
    return turn;
  }

  /**
   * Stops the session's turn; a request id that names another one stops nothing. What was sent before the stop and still
   * waits for its files is meant as well.
   */
  stop(session: SessionRecord, requestId: string | null): Promise<boolean> {
    const stopped = this.stopTurn(session, requestId);
    const stopWaiting = async () => {
      const wasRunning = await stopped;
      return (await this.stopTurn(session, wasRunning ? null : requestId)) || wasRunning;
    };
    return this.arrivals.follow(session, stopWaiting) ?? stopped;
  }

  private async stopTurn(session: SessionRecord, requestId: string | null): Promise<boolean> {
    const turn = this.turns.get(session.sessionId);
    if (!turn || (requestId !== null && requestId !== turn.requestId && requestId !== turn.id)) return false;
    turn.stop();
    await turn.done;
    return true;
  }

  /** Sends a message into the running turn, which takes it at its next step. Once taken, it is never lost. */
  steer(session: SessionRecord, message: ChatMessage, source: string): Steer | null {
    const turn = this.turns.get(session.sessionId);
    if (!turn) return null;
    const steer: Steer = {
      steerId: newId('steer'),
      message,
      source,
      target: turn.chosen.target,
      createdAtUnixMs: Date.now(),
    };
    turn.waitingSteers.push(steer);
    try {
      this.keep(turn);
    } catch (error) {
      turn.waitingSteers.pop();
      throw error;
    }
    turn.isUnattended = false;
    turn.isJob = false;
    void turn.emit('steer_pending', describeSteer(steer));
    return steer;
  }

  /** Keeps what the running turns have said so far; for the end of the daemon. */
  close(): void {
    const { unwritten } = this.services;
    unwritten.saveAll();
    for (const turn of this.turns.values()) {
      try {
        this.endTasks(turn);
        // Nobody has stopped it: the user finds why there is no more of it, and can ask again.
        this.storeAnswer(turn, 'failed', { error: inSystemLanguage(leftOff) });
        this.countUse(turn, 'canceled');
        const leftSteers = turn.waitingSteers.splice(0);
        this.conclude({ session: turn.session, end: 'canceled', leftSteers });
      } catch (error) {
        // The next daemon finds it among the unfinished answers.
        console.error(error);
      }
    }
    unwritten.saveAll();
  }

  /** Tells of a turn's end. What is kept of it for a crash goes once history and queue have it all. */
  private conclude(ended: EndedTurn, saveAnswer = () => {}): void {
    const { queues, unwritten } = this.services;
    const { sessionId } = ended.session;
    let isQueued = true;
    try {
      this.onTurnEnd(ended);
    } catch (error) {
      console.error(error);
      isQueued = false;
    }
    const finish = () => {
      saveAnswer();
      if (!isQueued) queues.save();
      this.unfinished.forget(sessionId);
    };
    followUp(() => unwritten.write(sessionId, finish));
  }

  /** Ends the turns in which an earlier daemon broke down, or as soon as there is room for what is left of them. */
  endUnfinished(): void {
    const { tasks, unwritten } = this.services;
    for (const left of this.unfinished.list()) {
      followUp(() => unwritten.write(left.sessionId, () => this.takeOver(left)));
    }
    const running = tasks.list().filter(({ status }) => status === 'running');
    for (const { execId, sessionId = '' } of running.reverse()) {
      let ended: StoredTask[] = [];
      const end = () => {
        if (ended.length === 0) ended = tasks.abandon((task) => task.execId === execId);
        this.complete(sessionId, ended.map(taskResultMessage));
      };
      followUp(() => unwritten.write(execId, end));
    }
  }

  /** The unfinished answer goes into the history, and messages that the agent had not heard yet back to the user. */
  private takeOver({ sessionId, messages, steers = [], calls = [] }: Unfinished): void {
    const { sessions, usage } = this.services;
    const session = sessions.find(sessionId);
    const history = this.complete(sessionId, messages);
    if (!session) this.unfinished.forget(sessionId);
    if (!session || !history) return;
    for (const call of calls) followUp(() => usage.addCall(session, call));
    const heard = new Set(history.messages.map(({ steerId }) => steerId));
    const leftSteers = steers.filter(({ steerId }) => !heard.has(steerId));
    this.conclude({ session, end: 'failed', leftSteers });
  }

  /** Adds what the history doesn't have yet. One that is damaged is no reason to keep the user from all others. */
  private complete(sessionId: string, messages: readonly NewMessage[]): SessionHistory | undefined {
    const { sessions } = this.services;
    const session = sessions.find(sessionId);
    const history = session && sessions.findHistory(session);
    if (!history) return undefined;
    const known = new Set(history.messages.map(({ id }) => id));
    for (const message of messages) if (!known.has(message.id)) sessions.append(session, message);
    return history;
  }

  /** Writes down what a crash would take of a turn. */
  private keep(turn: Turn): void {
    const answer = {
      ...this.describeAnswer(turn, 'failed'),
      id: turn.answerId,
      metadataJson: JSON.stringify({ error: inSystemLanguage(brokenOff) }),
    };
    this.unfinished.keep({
      sessionId: turn.session.sessionId,
      messages: [answer, ...turn.endedTasks.map(taskResultMessage)],
      steers: turn.waitingSteers,
      calls: turn.calls,
    });
  }

  /** Writes the answer down as it grows, until the function that it returns is called; what is written stays. */
  private keepUnfinished(turn: Turn): () => void {
    let keptEvents = -1;
    let timer: NodeJS.Timeout;
    const keep = () => {
      const startedAt = performance.now();
      try {
        if (turn.eventCount !== keptEvents) this.keep(turn);
        keptEvents = turn.eventCount;
      } catch (error) {
        console.error(error);
      }
      const pauseMs = KEEPING_PAUSE_FACTOR * (performance.now() - startedAt);
      timer = setTimeout(keep, Math.max(KEEPING_PERIOD_MS, pauseMs));
    };
    // At once, or the question would stand there without a word of why it has no answer.
    keep();
    return () => clearTimeout(timer);
  }

  /** Background tasks end with their turn. */
  private endTasks(turn: Turn): void {
    for (const task of this.services.tasks.abandon(({ turnId }) => turnId === turn.id)) {
      turn.endedTasks.push(task);
      turn.announce('task.updated', task);
    }
  }

  private async run(turn: Turn, chat: ChatRequest): Promise<TurnEnd> {
    const stopKeeping = this.keepUnfinished(turn);
    let end: TurnEnd = 'completed';
    let error: unknown;
    try {
      await this.follow(turn, chat);
    } catch (failure) {
      end = turn.signal.aborted ? 'canceled' : 'failed';
      error = failure;
    }
    stopKeeping();
    const { sessionId } = turn.session;
    const status = end;
    const failure = end === 'failed' ? describeFailure(chat.message, error) : undefined;
    let isSaved = false;
    const save = () => {
      if (isSaved) return;
      this.endTasks(turn);
      if (this.services.sessions.find(sessionId)) this.storeAnswer(turn, status, failure);
      isSaved = true;
    };
    try {
      save();
    } catch (failure) {
      // An answer that can't be written down may be lost with the next start, so the user has to know.
      end = 'failed';
      error = failure;
    }
    return this.end(turn, end, { error, save });
  }

  private async follow(turn: Turn, chat: ChatRequest): Promise<void> {
    if (turn.refusal) throw turn.refusal;
    const awaited = this.services.chooseAwaited(turn.chosen);
    if (awaited) turn.choose(await awaited);
    turn.signal.throwIfAborted();
    await turn.emit('turn_started');
    const { missingGroupId } = turn.chosen;
    if (missingGroupId) {
      const groupFallbackApplied = { requestedGroupId: missingGroupId, reason: 'group_deleted' };
      await turn.emit('group_fallback_applied', { groupFallbackApplied });
    }
    await turn.startStep();
    const answers = this.services.beginAnswers(turn, new AgentActions(turn, this.services));
    await answers.answer(chat.message);

    for (let [steer] = turn.waitingSteers; steer; [steer] = turn.waitingSteers) {
      this.storeAnswer(turn, 'completed');
      this.storeMessage(turn, steer.message, {
        inputMode: 'steer',
        steerId: steer.steerId,
        source: steer.source,
      });
      turn.waitingSteers.shift();
      await turn.emit('turn_steered', describeSteer(steer));
      await turn.startStep();
      await answers.answer(steer.message);
    }
  }

  /** Keeps what the turn took, and answers how full it has left the context. */
  private countUse(turn: Turn, end: TurnEnd): ReturnType<typeof measureContext> {
    const { sessions, unwritten, usage } = this.services;
    const history = sessions.history(turn.session);
    const contextUsage = measureContext(
      this.services.providers.windows.fit(turn.model),
      history,
      NO_DRAFT,
      turn.sent,
    );
    if (!turn.refusal)
      followUp(() => unwritten.write(turn.id, () => usage.add(turn, end, history, contextUsage)));
    return contextUsage;
  }

  private async end(
    turn: Turn,
    end: TurnEnd,
    { error, save }: { error: unknown; save: () => void },
  ): Promise<TurnEnd> {
    const { session } = turn;
    const message = messageOf(error);
    if (end === 'failed') turn.failure = message;
    const leftSteers = turn.waitingSteers.splice(0);
    this.turns.delete(session.sessionId);
    const contextUsage = this.countUse(turn, end);
    if (leftSteers.length > 0) {
      const steerIds = leftSteers.map((steer) => steer.steerId);
      void turn.emit('steer_pending_cleared', { steerIds, recycledToQueue: true });
    }
    if (end === 'completed') {
      void turn.emit('turn_completed', { completed: { status: end }, contextUsage });
    } else if (end === 'canceled') {
      turn.announceStop({ completed: { status: end }, contextUsage });
    } else if (error instanceof BrokenStream) {
      turn.announce('turn_failed', { error: message, contextUsage });
    } else {
      void turn.emit('turn_failed', { error: message, contextUsage });
    }
    this.conclude({ session, end, leftSteers }, save);
    await wait(ANNOUNCEMENT_LEAD_MS);
    turn.endStream(error instanceof BrokenStream ? error.reason : undefined);
    return end;
  }

  private storeMessage(
    turn: Turn,
    message: ChatMessage,
    origin: Pick<StoredMessage, 'inputMode' | 'steerId' | 'source'>,
  ): void {
    const mentionedFiles = this.services.keepMentionedFiles(turn.session, message);
    const metadata = {
      ...message.origin,
      ...(message.contentParts ? { contentParts: message.contentParts } : {}),
      ...(mentionedFiles.length > 0 && { mentionedFiles }),
      ...(message.isOwn && { isOwn: true }),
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
      ...(!message.origin && { source: message.senderId ?? 'user' }),
      ...origin,
    });
  }

  private storeAnswer(turn: Turn, status: TurnEnd, failure?: Failure): void {
    const messages: NewMessage[] = [];
    // Without it nothing would show that the question was stopped, and could be asked again.
    if (status === 'canceled' && turn.parts.length === 0)
      turn.parts.push({ type: 'status', status: 'stopped', text: '' });
    if (turn.parts.length > 0 || failure) {
      const answer = this.describeAnswer(turn, status);
      // Another model may have begun it.
      const isTaken = turn.calls.some(({ model, isRefused }) => model === turn.model && !isRefused);
      const without = isTaken ? turn.sent?.without : undefined;
      const metadata = { ...this.describeUsage(turn, answer.content), ...failure, without };
      messages.push({ ...answer, id: turn.answerId, metadataJson: JSON.stringify(metadata) });
    }
    messages.push(...turn.endedTasks.map(taskResultMessage));
    if (messages.length > 0) this.services.sessions.append(turn.session, ...messages);
    turn.beginAnswer();
  }

  /** The tokens that the model's service has counted for its latest answer, else an estimate. */
  private describeUsage({ model, session, calls, sent }: Turn, answer: string): object {
    const counted = calls.findLast(({ tokens }) => tokens !== null)?.tokens;
    const history = this.services.sessions.history(session);
    const { usedTokens, breakdown } = measureContext(model, history, NO_DRAFT, sent);
    return {
      providerName: model.providerInstanceId,
      modelId: model.modelId,
      promptTokens: counted?.input ?? usedTokens,
      completionTokens: counted?.output ?? estimateTokens(answer),
      ...(counted && { countedTokens: counted.input + counted.output }),
      systemTokens: breakdown?.system?.count,
      historyTokens: breakdown?.history?.count,
      toolTokens: breakdown?.tools?.count,
    };
  }

  private describeAnswer(turn: Turn, status: StoredMessage['status']): Omit<StoredMessage, 'id' | 'seq'> {
    return {
      turnId: turn.id,
      role: 'assistant',
      content: textOfParts(turn.parts),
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

/** An agent who has given the task learns that it has failed, and may have found somebody else for it. */
const describeFailure = ({ senderId }: ChatMessage, failure: unknown): Failure => ({
  error: messageOf(failure),
  abandonment: failure instanceof GivenUp ? failure.abandonment : senderId ? 'failed' : null,
});

/** A message that the user has sent once more still comes from the connector, the job or the agent that said it first. */
function keepOrigin(message: ChatMessage, messages: readonly StoredMessage[]): ChatMessage {
  const latest = messages.findLast(({ role }) => role === 'user');
  const isSaidAnew = message.origin || message.senderId;
  if (isSaidAnew || latest?.content.trim() !== message.text.trim()) return message;
  const { source = 'user', metadataJson = '' } = latest;
  const { originSourceType: type, originSourceId: id, isOwn } = parseRecord(metadataJson) ?? {};
  if (source !== 'user') return { ...message, senderId: source, isOwn: isOwn === true };
  const isKnown = (type === 'schedule' || type === 'connector') && typeof id === 'string';
  return isKnown ? { ...message, origin: { originSourceType: type, originSourceId: id } } : message;
}

function describeSteer({ steerId, message, source, createdAtUnixMs }: Steer): object {
  const { text, contentParts } = message;
  return {
    steerId,
    steerContent: text,
    ...(contentParts && { content: contentParts }),
    source,
    createdAtUnixMs,
    inputMode: 'steer',
  };
}
