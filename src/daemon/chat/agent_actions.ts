import { setImmediate as breathe, setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../../shared/api/failure';
import type { JsonRecord } from '../../shared/api/json_record';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import type { ApprovalDesk, PendingApproval } from '../approvals/approval_desk';
import type { AttachmentStore } from '../attachments/attachment_store';
import type { FeedbackStore } from '../feedback/feedback_store';
import { mediaTypeOf } from '../projects/project_files';
import type { MadeCall, OrderedPart, SessionRecord } from '../sessions/session_records';
import type { SpaceSettings } from '../settings/space_settings';
import type { SpaceStore } from '../spaces/space_store';
import { newId } from '../state/new_id';
import type { ArtifactStore } from '../tasks/artifact_store';
import type { TaskStore } from '../tasks/task_store';
import type { EventHub } from '../wire/event_hub';
import { describeTaskResult } from './task_result';
import type { Turn } from './turn';

const CHUNK_PAUSE_MS = 6;
const CHUNKS_PER_BREATH = 64;

/** Words with the blanks after them, so no chunk consists of blanks alone. */
function splitIntoChunks(text: string): string[] {
  return text.match(/\s*(?:[\u3400-\u9fff，。！？、；：]{1,4}|[^\s\u3400-\u9fff]+)\s*/g) ?? [];
}

interface ToolCall {
  name: string;
  callId?: string;
  arguments: object;
  /** Why the user is asked before the tool runs. */
  approvalReason?: string;
  /** Asks in a space that approves everything, too. */
  isAlwaysAsked?: boolean;
  /** The change that the user is asked about. */
  describe?: () => JsonRecord;
  /** Kept with it, for the model that has made it. */
  made?: MadeCall;
}

/** A call whose outcome is known before it is made. */
interface PlayedCall extends ToolCall {
  result: unknown;
  durationMs?: number;
  /** Why the call fails; absent when it succeeds. */
  error?: string;
}

/** A tool's answer, or why it gave none; as the agent reads it. */
interface ToolOutcome {
  text: string;
  isError: boolean;
}

/** A tool that goes on after its call has returned. */
export interface Execution {
  execId: string;
  callId: string;
  toolId: string;
  input: JsonRecord;
}

export type ToolPart = Extract<OrderedPart, { type: 'tool' }>;

export interface ActionServices {
  approvals: ApprovalDesk;
  artifacts: ArtifactStore;
  attachments: AttachmentStore;
  events: EventHub;
  feedback: FeedbackStore;
  spaces: SpaceStore;
  settings: SpaceSettings;
  tasks: TaskStore;
  assignWork(session: SessionRecord, message: string, signal: AbortSignal): Assignment | null;
}

/** Work that the lead of a project group gives to a member. */
export interface Assignment {
  /** The member's agent. */
  recipient: string;
  /** Has the member begin, and answers what it has said in the end. */
  getAnswer(): Promise<string>;
}

async function outcomeOf(run: () => unknown): Promise<ToolOutcome> {
  try {
    const result = await run();
    return { text: typeof result === 'string' ? result : JSON.stringify(result), isError: false };
  } catch (error) {
    return { text: messageOf(error), isError: true };
  }
}

/** Everything that an agent can do in its turn, led by a script or a model. Each action fails once the turn has been stopped. */
export class AgentActions {
  /** The freedom that the turn has begun with holds until it ends or the user takes it back. */
  private readonly runsUnasked: () => boolean;

  constructor(
    private readonly turn: Turn,
    private readonly services: ActionServices,
  ) {
    this.runsUnasked = services.settings.grantFreedom();
  }

  pause(milliseconds: number): Promise<void> {
    return wait(milliseconds, undefined, { signal: this.turn.signal });
  }

  async think(text: string): Promise<void> {
    for (const chunk of splitIntoChunks(text)) {
      await this.passOn('reasoning', chunk);
      await this.pause(CHUNK_PAUSE_MS);
    }
  }

  /** Passes on a piece of what a model says or thinks, as it comes. */
  async passOn(type: 'text' | 'reasoning', piece: string): Promise<void> {
    this.turn.signal.throwIfAborted();
    const saidAtMs = Date.now();
    if (type === 'reasoning') await this.turn.emit('thinking_delta', { thinkingDelta: piece });
    else await this.turn.emit('text_delta', { delta: piece, textDelta: piece });
    this.turn.addText(type, piece, saidAtMs);
  }

  /** Says a paragraph word by word; `hurried` leaves the pauses out. */
  async say(text: string, { hurried = false } = {}): Promise<void> {
    const paragraph = this.turn.parts.at(-1)?.type === 'text' ? `\n\n${text}` : text;
    for (const [index, chunk] of splitIntoChunks(paragraph).entries()) {
      await this.passOn('text', chunk);
      if (!hurried) await this.pause(CHUNK_PAUSE_MS);
      else if (index % CHUNKS_PER_BREATH === 0) await breathe();
    }
  }

  /** Reports the agent's plan as it stands now. */
  async plan(
    items: readonly { title: string; status: 'pending' | 'in_progress' | 'completed' }[],
  ): Promise<void> {
    const numbered = items.map((item, index) => ({ id: `todo_${index + 1}`, ...item }));
    this.turn.signal.throwIfAborted();
    await this.turn.emit('todo_updated', { items: numbered });
  }

  /** Shows a picture, a PNG file, as what the agent's browser draws; the number counts its pictures. */
  async showBrowser(picture: Uint8Array, frameSeq: number): Promise<void> {
    this.turn.signal.throwIfAborted();
    const { sessionId } = this.turn.session;
    const dataBase64 = Buffer.from(picture).toString('base64');
    this.services.events.publish('browser.frame', { sessionId, frameSeq, format: 'png', dataBase64 });
  }

  /** Keeps a file with the session; answers the address by which a message can show it. */
  attach(file: { name: string; mimeType: string; bytes: Uint8Array }): string {
    return `attachment://${this.services.attachments.add(this.turn.session.sessionId, file).id}`;
  }

  /** Calls a tool that goes on in the background. */
  async startExecution(name: string, input: JsonRecord): Promise<Execution> {
    const execution = {
      execId: newId('exec'),
      callId: newId('call'),
      toolId: `${CORE_EXTENSION_ID}:${name}`,
      input: { ...input, mode: 'async' },
    };
    const { execId, callId } = execution;
    const result = { execId, tool: name, mode: 'async', status: 'running', data: {} };
    await this.useTool({ name, callId, arguments: execution.input, result });
    return execution;
  }

  /**
   * Reports on an execution that goes on after its call has returned. The last report carries the files that
   * it has produced; the answer is their addresses.
   */
  async reportExecution(
    { execId, callId, toolId, input }: Execution,
    report: { progress: string } | { files: readonly { name: string; bytes: Uint8Array }[] },
  ): Promise<string[]> {
    this.turn.signal.throwIfAborted();
    const { artifacts, spaces, tasks } = this.services;
    const execution = {
      callId,
      toolId,
      input,
      sessionId: this.turn.session.sessionId,
      spaceId: spaces.require(null).id,
      mode: 'async',
      turnId: this.turn.id,
    };
    if ('progress' in report) {
      const task = tasks.update(execId, { ...execution, status: 'running', progress: report.progress });
      await this.turn.emit('task.updated', task);
      return [];
    }
    const files = report.files.map(({ name, bytes }, index) => ({
      uri: artifacts.add(execId, index, name, bytes),
      name,
      mimeType: mediaTypeOf(name),
    }));
    const task = tasks.update(execId, { ...execution, status: 'completed', result: { artifacts: files } });
    this.turn.endedTasks.push(task);
    const result = describeTaskResult(task);
    await this.turn.emit('task.updated', result);
    await this.turn.emit('task.result', result);
    return result.artifacts;
  }

  /** Work for another member of the project group; nobody takes it outside of one. */
  assign(message: string): Assignment | null {
    this.turn.signal.throwIfAborted();
    return this.services.assignWork(this.turn.session, message, this.turn.signal);
  }

  /** Notes a problem with a tool, for the maker to read. */
  giveFeedback(report: { toolName: string; title: string; problem: string; suggestion: string }): string {
    this.turn.signal.throwIfAborted();
    return this.services.feedback.add(report).feedbackId;
  }

  /** Plays a tool's call. Answers whether it ran. */
  async useTool({ result, error, durationMs = 250, ...call }: PlayedCall): Promise<boolean> {
    let hasRun = false;
    await this.runTool(call, async () => {
      hasRun = true;
      await this.pause(durationMs);
      if (error !== undefined) throw new Error(error);
      return result;
    });
    return hasRun;
  }

  /** Runs something as a tool's call, once the user has agreed to it where that is needed. */
  async runTool(call: ToolCall, run: () => unknown): Promise<ToolOutcome> {
    this.turn.signal.throwIfAborted();
    const part: ToolPart = {
      type: 'tool',
      callId: call.callId ?? newId('call'),
      name: call.name,
      argumentsJson: JSON.stringify(call.arguments),
      resultText: null,
      status: 'running',
      startedAtMs: Date.now(),
      ...(call.made && { made: call.made }),
    };
    this.turn.parts.push(part);
    const { callId, name: toolName, argumentsJson } = part;

    if (
      call.approvalReason &&
      (call.isAlwaysAsked || !this.runsUnasked()) &&
      !(await this.ask(part, { reason: call.approvalReason, target: call.describe?.() }))
    ) {
      const denial = { text: 'The user denied this call (denied).', isError: true };
      await this.finishTool(part, denial, 0);
      return denial;
    }
    part.startedAtMs = Date.now();
    await this.turn.emit('tool_executing', { callId, toolName, argumentsJson });
    // The caller may have taken its time, and the user may have stopped the turn meanwhile.
    this.turn.signal.throwIfAborted();
    const startedAt = performance.now();
    const outcome = await this.unlessStopped(outcomeOf(run));
    await this.finishTool(part, outcome, Math.round(performance.now() - startedAt));
    return outcome;
  }

  async unlessStopped<Value>(value: Promise<Value>): Promise<Value> {
    const { signal } = this.turn;
    let giveUp = (): void => undefined;
    const stopped = new Promise<never>((_resolve, reject) => {
      giveUp = () => reject(signal.reason);
    });
    signal.addEventListener('abort', giveUp, { once: true });
    try {
      const settled = await Promise.race([value, stopped]);
      signal.throwIfAborted();
      return settled;
    } finally {
      signal.removeEventListener('abort', giveUp);
    }
  }

  private async ask(part: ToolPart, question: Pick<PendingApproval, 'reason' | 'target'>): Promise<boolean> {
    const { callId, name: toolName, argumentsJson } = part;
    const { approval, decision } = this.services.approvals.submit(
      {
        callId,
        toolName,
        argumentsJson,
        ...question,
        sessionId: this.turn.session.sessionId,
        turnId: this.turn.id,
      },
      this.turn.signal,
    );
    const { approvalId } = approval;
    const notice = { callId, approvalId, toolName, argumentsJson, ...question };
    const [{ isApproved }] = await Promise.all([
      decision,
      this.turn.emit('turn_suspended_for_approval', notice),
    ]);
    part.approval = { approvalId, ...question, decision: isApproved ? 'approved' : 'denied' };
    return isApproved;
  }

  private async finishTool(
    part: ToolPart,
    { text, isError }: ToolOutcome,
    durationMs: number,
  ): Promise<void> {
    delete part.startedAtMs;
    part.resultText = text;
    part.status = isError ? 'error' : 'success';
    part.durationMs = durationMs;
    if (this.turn.ownAnswers.has(text)) part.isOwn = true;
    await this.turn.emit('tool_result', {
      callId: part.callId,
      toolName: part.name,
      // An agent's conversations stand under its own id.
      agentId: this.turn.session.projectId,
      toolResult: text,
      isError,
      durationMs,
    });
  }
}
