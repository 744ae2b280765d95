import type { ModelMessage } from 'ai';
import { parseRecord } from '../../shared/api/json_record';
import { mentionedFilesOf } from '../attachments/mentioned_files';
import { filesOf } from '../attachments/message_files';
import type { AgentActions } from '../chat/agent_actions';
import type { ChatMessage } from '../chat/chat_message';
import type { Turn } from '../chat/turn';
import { Filtered, GivenUp, whatWasSaid } from '../chat/what_was_said';
import { inSystemLanguage, type Wording } from '../common/language';
import { describeFailure, hasOwnReason, isFiltered, mayHelp } from '../model_client/model_failure';
import type { ModelAnswer, ModelReply, ServiceFailure } from '../model_client/model_request';
import type { ModelCandidate } from '../models/choose_model';
import { compactionsFor, roomOf } from '../models/context_usage';
import { listLacking } from '../models/first_model';
import { isScripted } from '../providers/scripted_models';
import { followScripts, languageOf } from '../scripts/follow_scripts';
import { isReflection, playReflection } from '../scripts/reflection';
import type { OrderedPart, SessionHistory } from '../sessions/session_records';
import { followUp } from '../state/follow_up';
import type { AnswerParts } from './answer_parts';
import { makeRoom } from './compaction';
import {
  countTokens,
  describeSent,
  isLongerThan,
  listMissing,
  readDocuments,
  repeatConversation,
  repeatMessage,
} from './conversation';
import { FunctionCalls } from './function_calls';
import { leastTokens } from './least_tokens';
import type { Picture } from './pictures';
import { type PromptPrefix, writePromptPrefix } from './prompt_prefix';
import type { Question } from './question';
import { sinceInstruction } from './reflection_material';
import { withoutCalls } from './repeated_answer';
import { showLife } from './signs_of_life';
import { fitSteps } from './steps_so_far';

/** A model that goes on calling functions has lost its way. */
const MAX_ROUNDS = 40;
/** A model whose calls can't be read, as they reach its output limit, mostly writes the same again. */
const MOST_NEW_TRIES = 2;
const lostItsWay: Wording = {
  zh: '模型 {model} 一直在调用工具，没有给出回答。',
  en: 'The model {model} went on using tools without coming to an answer.',
};

const refusedPicture: Wording = {
  zh: '模型没有收到这张图片：模型服务不接受它。',
  en: 'The model didn’t get this picture, as its service refuses it.',
};
const madeSmaller: Wording = { zh: '（已缩小）', en: ' (made smaller)' };
const sentSmaller: Wording = {
  zh: '模型服务不接受这么大的图片，已缩小后发送。',
  en: 'The service takes no picture as large as this, so it was sent a smaller one.',
};

/** After a refusal that can be about anything that was said. */
const whatHelps: Wording = {
  zh: '如果一直这样，请换一个模型，或者开始新会话。',
  en: 'If this goes on, choose another model, or begin a new conversation.',
};

/** In tokens: every model has room for so much, so nobody has to be asked. */
const SMALLEST_WINDOW = 2048;

/** The conversation gets so much of the room, however long the instructions are. */
const LEAST_SHARE = 0.25;

const tooLong: ServiceFailure = { kind: 'tooLong', hasSpoken: false };

/** The failure that another attempt may mend; null once the user has read a part of the answer. */
function findFailure(reply: ModelReply): ServiceFailure | null {
  if (reply.kind !== 'answered') return reply.hasSpoken ? null : reply;
  const { shortfall, messages } = reply;
  // Some services end an answer without a word of it.
  const isEmpty = shortfall === 'silent' || messages.length === 0;
  return shortfall && isEmpty ? { kind: shortfall, hasSpoken: false } : null;
}

/** Whether an answer says that the model doesn't get a file, or not all of it. */
const tellsOfFile = (parts: readonly OrderedPart[], attachmentId: string): boolean =>
  parts.some(
    (part) =>
      part.type === 'tool' &&
      part.status === 'error' &&
      parseRecord(part.argumentsJson)?.attachmentId === attachmentId,
  );

/** Answers the messages of one turn with the chosen model, or with the next of its group when that fails. */
export class ModelAnswers {
  private readonly candidates: ModelCandidate[];
  private readonly calls: FunctionCalls;
  private prefix: PromptPrefix;
  /** The conversation up to the message that is being answered. */
  private earlier: readonly ModelMessage[] = [];
  /** The words, calls and results of the model's answer so far. */
  private steps: readonly ModelMessage[] = [];
  private hasRecalled = false;
  private hasLeftOut = false;
  /** The model's service has refused the whole conversation, so that it gets what it hasn't failed at before. */
  private isRefused = false;
  private without: readonly string[] = [];
  private hasDoubts = false;
  /** The files of which the user has been told. */
  private readonly shownFiles = new Set<string>();
  /** The size of the largest prompt for the model, in tokens. */
  private room = Number.POSITIVE_INFINITY;
  /** The part of that which is left for the latest message. */
  private messageRoom = Number.POSITIVE_INFINITY;
  /** The model's service was asked for that size in this turn. */
  private hasAskedForRoom = false;

  constructor(
    private readonly daemon: AnswerParts,
    private readonly turn: Turn,
    private readonly actions: AgentActions,
  ) {
    const { chosen, session } = turn;
    this.candidates = [chosen, ...chosen.fallbacks];
    this.calls = new FunctionCalls(daemon, turn, actions);
    this.prefix = writePromptPrefix(daemon, session, this.room);
  }

  /** Answers the latest message of the session, which is the given one. */
  async answer(message: ChatMessage): Promise<void> {
    if (!isScripted(this.turn.model)) {
      await this.takeIn();
      await this.showLostFiles();
    }
    let misses = 0;
    for (let round = 0; round < MAX_ROUNDS; round += 1) {
      const reply = await this.ask(message);
      if (!reply) return;
      const { shortfall } = reply;
      this.steps = [...this.steps, ...reply.messages];
      const content = await this.calls.runAll(reply.calls, this.prefix.functions, languageOf(message.text));
      if (content.length > 0) this.steps = [...this.steps, { role: 'tool', content }];
      // Calls that nobody could read have been answered as such, and the model may try again.
      const hasUnreadCalls = reply.messages.at(-1)?.role === 'tool' || shortfall === 'garbled';
      const isOver = content.length === 0 && !hasUnreadCalls;
      misses = shortfall || hasUnreadCalls ? misses + 1 : 0;
      if (misses > (isOver ? 0 : MOST_NEW_TRIES)) {
        const isSilent = this.isSilent(reply);
        const failure = { kind: shortfall ?? 'garbled', hasSpoken: !isSilent } as const;
        const reason = this.explain(failure, isSilent);
        // An answer that has grown too long can be gone on with.
        throw shortfall === 'limit' && !isSilent ? new Error(reason) : new GivenUp(reason);
      }
      if (isOver) return;
      // A message that the user has sent meanwhile is heard first; its answer covers these results, too.
      if (this.turn.waitingSteers.length > 0) return;
      await this.turn.startStep();
    }
    const reason = inSystemLanguage(lostItsWay).replace('{model}', this.turn.model.modelId);
    throw new GivenUp(reason);
  }

  /** The first message comes with the conversation before it; later ones are added to what is known by now. */
  private async takeIn(): Promise<void> {
    const { attachments, sessions } = this.daemon;
    const { session, signal } = this.turn;
    const { messages: stored } = sessions.history(session);
    await showLife(this.turn, readDocuments(attachments, session.sessionId, stored, signal));
    if (this.earlier.length === 0) return this.fitModel();
    const latest = sessions.history(session).messages.at(-1);
    const repeat = () => latest && repeatMessage(attachments, session.sessionId, latest, this.room);
    let next = repeat();
    if (await this.learnRoom(this.promptTokens + (next?.tokens ?? 0))) next = repeat();
    this.messageRoom = this.room;
    this.earlier = [...this.earlier, ...this.steps, ...(next?.messages ?? [])];
    this.steps = [];
    // The service has taken the rest by now.
    this.hasDoubts = false;
  }

  /** Gives the model that is about to answer all of the conversation that it has room for. */
  private async fitModel(): Promise<void> {
    const { attachments, services } = this.daemon;
    const { session, model } = this.turn;
    this.isRefused = false;
    this.room = Number.POSITIVE_INFINITY;
    this.hasAskedForRoom = false;
    const left = SMALLEST_WINDOW - this.prefix.tokens;
    if (isLongerThan(left, attachments, session.sessionId, this.recall())) await this.askForRoom();
    this.takeRoom(roomOf(services.fitWindow(model)));
    if (this.isTooLong()) return;
    await this.makeRoom();
    this.repeatEarlier();
  }

  private async askForRoom(): Promise<void> {
    const { model, signal } = this.turn;
    this.hasAskedForRoom = true;
    await showLife(this.turn, this.daemon.services.learnWindow(model, { isWanted: true, signal }));
    signal.throwIfAborted();
  }

  /** Asks for the room once a prompt has grown to so many tokens in the course of its turn; answers whether it is less. */
  private async learnRoom(tokens: number): Promise<boolean> {
    const { services } = this.daemon;
    const { model } = this.turn;
    if (this.hasAskedForRoom || tokens <= SMALLEST_WINDOW) return false;
    await this.askForRoom();
    const room = roomOf(services.fitWindow(model));
    const isLess = services.toldWindow(model) !== undefined && room < this.room;
    if (isLess) this.takeRoom(room);
    return isLess;
  }

  /** Whether the latest message alone surely has no room, so that the service would read only its end. */
  private isTooLong(): boolean {
    const told = this.daemon.services.toldWindow(this.turn.model);
    const { content = '' } = this.daemon.sessions.history(this.turn.session).messages.at(-1) ?? {};
    // Of the material of a reflection the model gets what there is room for.
    if (told === undefined || content.length <= told || isReflection(content)) return false;
    return leastTokens(content) + leastTokens(this.prefix.instructions) > told;
  }

  private takeRoom(room: number): void {
    this.room = room;
    this.prefix = writePromptPrefix(this.daemon, this.turn.session, room);
  }

  /** The stored messages, as the model may be given them now. */
  private recall(): SessionHistory {
    const { session, model } = this.turn;
    const history = sinceInstruction(this.daemon, session, this.daemon.sessions.history(session));
    const { messages, without, hasDoubts } = whatWasSaid(history.messages, model, this.isRefused);
    [this.without, this.hasDoubts] = [without, hasDoubts];
    return { ...history, messages, compactions: compactionsFor(this.room, history) };
  }

  /** The conversation as far back as there is room for it, beside what this answer has come to. */
  private repeatEarlier(isShortened = false): void {
    const { attachments, services } = this.daemon;
    const { session, model } = this.turn;
    // A very small model has rules of half its length.
    const room = Math.max(this.room - this.prefix.tokens, this.room * LEAST_SHARE);
    this.steps = fitSteps(this.steps, room / 2);
    const left = room - countTokens(this.steps);
    const isExact = !isShortened && services.toldWindow(model) !== undefined;
    const repeated = repeatConversation(attachments, session.sessionId, this.recall(), left, isExact);
    const { messages, isWhole } = repeated;
    this.messageRoom = repeated.latestRoom;
    if (!isWhole) this.noteLeftOut();
    this.earlier = this.prefix.functions.length > 0 ? messages : withoutCalls(messages);
  }

  private get prompt() {
    const { instructions, functions } = this.prefix;
    return { instructions, functions, messages: [...this.earlier, ...this.steps] };
  }

  private get promptTokens(): number {
    return this.prefix.tokens + countTokens(this.prompt.messages);
  }

  private shorten(mostTokens: number) {
    this.takeRoom(mostTokens);
    this.repeatEarlier(true);
    return this.prompt;
  }

  /** The user sees which of the mentioned files could not be had, and what the model doesn't get of the others. */
  private async showLostFiles(): Promise<void> {
    const { session } = this.turn;
    const latest = this.daemon.sessions.history(session).messages.at(-1);
    if (!latest) return;
    for (const file of mentionedFilesOf(latest)) {
      if (!('attachmentId' in file)) await this.showUnread(file.path, file.problem);
    }
    await this.showCutFiles();
  }

  /** What the model doesn't get of the latest message's files; once, however often there turns out to be less room. */
  private async showCutFiles(): Promise<void> {
    const { attachments, sessions } = this.daemon;
    const { session, parts } = this.turn;
    const latest = sessions.history(session).messages.at(-1);
    if (!latest) return;
    for (const { id, name, reason } of listMissing(
      attachments,
      session.sessionId,
      latest,
      this.messageRoom,
    )) {
      if (!id || !tellsOfFile(parts, id)) await this.showUnread(name, reason, id);
    }
  }

  /** A file that the model had to do without. */
  private async showUnread(path: string, error: string, attachmentId?: string): Promise<void> {
    await this.actions.useTool({
      name: 'file.read',
      // Two attachments may have one name.
      arguments: { path, ...(attachmentId && { attachmentId }) },
      result: null,
      error,
      durationMs: 0,
    });
  }

  private async makeRoom(): Promise<void> {
    const { daemon, turn, prefix, room } = this;
    const [candidate = turn.chosen] = this.candidates;
    try {
      const compaction = await showLife(turn, makeRoom(daemon, turn, candidate, prefix, room));
      if (!compaction) return;
      const { tokensBefore, tokensAfter } = compaction;
      await turn.emit('context_compacted', { tokensBefore, tokensAfter });
    } catch (error) {
      turn.signal.throwIfAborted();
      // The conversation is cut to what the model can take.
      console.error(error);
    }
  }

  /** Tells the user, once, that the model doesn't see the whole conversation. */
  private noteLeftOut(): void {
    if (!this.hasLeftOut) void this.turn.emit('context_compacted', { reason: 'left_out' });
    this.hasLeftOut = true;
  }

  private get names(): { provider: string; model: string } {
    const { providerInstanceId, modelId } = this.turn.model;
    return { provider: providerInstanceId, model: modelId };
  }

  /** The reply of the first model that gives one; null when it was one of the scripted. */
  private async ask(message: ChatMessage): Promise<ModelAnswer | null> {
    const { turn } = this;
    for (;;) {
      const [candidate, next] = this.candidates;
      if (!candidate || isScripted(candidate.model)) {
        await this.followScript(message);
        return null;
      }
      await this.learnRoom(this.promptTokens);
      if (this.promptTokens > this.room) {
        this.repeatEarlier();
        if (this.daemon.services.isNearby(turn.model)) await this.showCutFiles();
      }
      const hasDoubts = !next && this.steps.length === 0 && this.hasDoubts;
      const question: Question = {
        ...this.prompt,
        isLast: !next,
        signal: turn.signal,
        shorten: (mostTokens) => this.shorten(mostTokens),
        tellOfPicture: (picture, reason) => this.showPicture(picture, reason),
        tellOfDocument: (document) => this.showDocument(document),
        count: (call) => turn.calls.push(call),
      };
      this.noteSent();
      const reply = this.isTooLong()
        ? tooLong
        : await showLife(
            turn,
            this.daemon.services.ask(candidate, question, (type, text) => this.actions.passOn(type, text)),
          );
      this.noteSent();
      if (reply.kind === 'answered') {
        this.noteRecalled();
        if (reply.misread) turn.noteThoughts(reply.misread);
        if (this.isSilent(reply)) reply.shortfall ??= 'silent';
      }
      const failure = findFailure(reply);
      if (failure && next) {
        this.candidates.shift();
        await turn.changeModel(next.model);
        if (!isScripted(next.model)) await this.fitModel();
      } else if (failure && hasDoubts && mayHelp('words', failure)) {
        this.isRefused = true;
        this.repeatEarlier();
      } else {
        if (reply.kind === 'answered') return reply;
        const Failure = !isFiltered(reply) ? Error : reply.hasSpoken ? GivenUp : Filtered;
        throw new Failure(this.explain(reply));
      }
    }
  }

  /** The reason for the user; and what helps, where anything that was said may be to blame. */
  private explain(failure: ServiceFailure, isSilent = true): string {
    const reason = describeFailure(failure, this.names);
    const isUnclear = isSilent && mayHelp('words', failure) && !hasOwnReason(failure);
    return isUnclear && this.earlier.length > 1 ? `${reason}\n${inSystemLanguage(whatHelps)}` : reason;
  }

  /** Whether the user gets nothing to read but thoughts. After its calls a model may have nothing to add. */
  private isSilent({ calls, messages }: ModelAnswer): boolean {
    if (calls.length > 0 || messages.at(-1)?.role === 'tool') return false;
    return this.turn.parts.every(
      (part) =>
        part.type === 'reasoning' ||
        (part.type === 'text' && part.text.trim() === '') ||
        // Tells the user of a file, and nothing of the model's.
        (part.type === 'tool' && !part.made),
    );
  }

  private noteSent(): void {
    const { messages, ...prefix } = this.prompt;
    const without = this.hasLeftOut ? undefined : this.without;
    this.turn.sent = { ...prefix, messages: messages.map(describeSent), without };
  }

  /** Once for each turn, however many answers it takes. */
  private noteRecalled(): void {
    if (!this.hasRecalled) followUp(() => this.daemon.agents.noteRecalled(this.prefix.memories));
    this.hasRecalled = true;
  }

  /** Whether the user has read earlier that the model doesn't get a file. Where he sends or names it again, he reads it again. */
  private isToldBefore(attachmentId: string): boolean {
    const { messages } = this.daemon.sessions.history(this.turn.session);
    const latest = messages.at(-1);
    if (!latest || filesOf(latest).includes(attachmentId)) return false;
    return messages.some(({ orderedParts = [] }) => tellsOfFile(orderedParts, attachmentId));
  }

  /** Once for each turn, however many questions it takes. */
  private async showPicture({ id, name }: Picture, reason: string | null): Promise<void> {
    if (this.shownFiles.has(id) || this.isToldBefore(id)) return;
    this.shownFiles.add(id);
    if (reason !== null) {
      const told = reason && ` (${reason})`;
      return this.showUnread(name, inSystemLanguage(refusedPicture) + told, id);
    }
    const path = name + inSystemLanguage(madeSmaller);
    const result = inSystemLanguage(sentSmaller);
    await this.actions.useTool({ name: 'file.read', arguments: { path }, result, durationMs: 0 });
  }

  private async showDocument({ id, name, lack }: { id: string; name: string; lack: string }): Promise<void> {
    if (this.shownFiles.has(id)) return;
    this.shownFiles.add(id);
    await this.showUnread(name, lack, id);
  }

  /** An agent that looks back has something to do for itself, whatever words its instruction has. */
  private async followScript(message: ChatMessage): Promise<void> {
    const { daemon, actions } = this;
    const { projectId } = this.turn.session;
    if (!daemon.agents.has(projectId) || !isReflection(message.text))
      return followScripts(actions, message, listLacking(daemon));
    const agent = daemon.agents.require(projectId);
    await playReflection({
      instruction: message.text,
      agent,
      otherNames: daemon.agents.list(agent.spaceId).flatMap(({ name }) => name ?? []),
      memories: daemon.agents.memoriesOf(projectId),
      say: (text) => actions.say(text),
      call: (name, input) =>
        this.calls.run({ callId: '', name, input }, this.prefix.functions, languageOf(message.text)),
    });
  }
}
