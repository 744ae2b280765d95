import type { ToolResultPart } from 'ai';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import type { AgentActions } from '../chat/agent_actions';
import type { Turn } from '../chat/turn';
import type { Language } from '../common/language';
import { Refusal } from '../common/refusal';
import type { FunctionCall, FunctionOffer } from '../model_client/model_request';
import type { ModelFunction } from '../models/model_function';
import { compareFile, hasChanged } from '../teams/file_change';
import type { AnswerParts } from './answer_parts';
import { isPerhapsUnwanted, needsUser, perhapsUnwanted } from './lasting_changes';

type Offered = ModelFunction<AnswerParts>;
type ShownCall = Parameters<AgentActions['runTool']>[0];

/** A call as it is about to run, with the question that the user answers before. */
interface Plan extends Pick<ShownCall, 'approvalReason' | 'isAlwaysAsked' | 'describe'> {
  run: () => unknown;
}

const findCalled = (offered: readonly Offered[], { name }: FunctionCall): Offered | undefined =>
  offered.find((candidate) => candidate.name === name);

/** The arguments that the function knows, in its order. Others do nothing, but would be shown as a part of the call. */
function pickDeclared({ parameters }: FunctionOffer, input: JsonRecord): JsonRecord {
  const names = Object.keys(recordOf(parameters.properties)).filter((name) => Object.hasOwn(input, name));
  return Object.fromEntries(names.map((name) => [name, input[name]]));
}

/** Does what is called in a turn, and shows each call as a tool's. */
export class FunctionCalls {
  constructor(
    private readonly daemon: AnswerParts,
    private readonly turn: Turn,
    private readonly actions: AgentActions,
  ) {}

  /** Calls run one after the other, but for those that may run beside others. */
  async runAll(
    calls: readonly FunctionCall[],
    offered: readonly Offered[],
    language: Language,
  ): Promise<ToolResultPart[]> {
    const results: Promise<ToolResultPart>[] = [];
    for (const call of calls) {
      const result = this.run(call, offered, language);
      results.push(result);
      // Whatever fails here, as at a stop, fails below, where everybody has been waited for.
      if (!findCalled(offered, call)?.runsBesideOthers) await result.catch(() => undefined);
    }
    await Promise.allSettled(results);
    return Promise.all(results);
  }

  async run(call: FunctionCall, offered: readonly Offered[], language: Language): Promise<ToolResultPart> {
    const { daemon, turn } = this;
    const { callId, name, sentAlong } = call;
    const wanted = findCalled(offered, call);
    let input = call.input;
    let plan: Plan;
    try {
      if (!wanted)
        throw new Refusal('not_found', { zh: `没有工具 ${name}。`, en: `There is no function ${name}.` });
      if (wanted.getReady) await this.actions.unlessStopped(wanted.getReady(daemon, turn.session));
      const declared = pickDeclared(wanted, input);
      input = wanted.readInput?.(daemon, turn.session, declared) ?? declared;
      plan = this.plan(wanted, input, language);
    } catch (error) {
      const run = () => {
        throw error;
      };
      plan = { run };
    }
    const { run, ...question } = plan;
    const made = { callId, sentAlong, step: turn.stepIndex };
    const shown = { name: wanted?.toolName ?? name, arguments: input, made, ...question };
    const { text, isError } = await this.actions.runTool(shown, run);
    const output = { type: isError ? ('error-text' as const) : ('text' as const), value: text };
    return { type: 'tool-result', toolCallId: callId, toolName: name, output };
  }

  /** Refuses what can't be done: nobody is asked about that. */
  private plan(wanted: Offered, input: JsonRecord, language: Language): Plan {
    const { daemon, turn } = this;
    const { session, signal } = turn;
    if ('propose' in wanted) {
      const { reason, lasts, describe, run } = wanted.propose(daemon, session, input);
      const isAlwaysAsked = lasts && needsUser(daemon, turn, lasts);
      return { run, approvalReason: reason[language], isAlwaysAsked, describe };
    }
    const run = () => wanted.run(daemon, session, input, signal);
    if (!wanted.lasting) return { run };
    const { kind, reason, name, compare } = wanted.lasting;
    const [before, after] = compare(daemon, session, input);
    // Many models write down once more what is there already.
    if (before === after) return { run };
    const cause = needsUser(daemon, turn, kind)
      ? reason
      : kind === 'profile' && isPerhapsUnwanted(daemon, turn, input) && perhapsUnwanted;
    if (!cause) return { run };
    return {
      approvalReason: cause[language],
      isAlwaysAsked: true,
      describe: () => ({ fileChange: compareFile(name[language], before, after) }),
      run() {
        if (compare(daemon, session, input)[0] !== before) throw hasChanged(name);
        return run();
      },
    };
  }
}
