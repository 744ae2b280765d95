import type { StoredMemory } from '../agents/agent_store';
import { countFunctions, countPrefix } from '../models/context_usage';
import type { LeftOut, ModelFunction } from '../models/model_function';
import type { SessionRecord } from '../sessions/session_records';
import type { AnswerParts } from './answer_parts';
import { describeTask } from './instructions';
import { modelFunctions } from './model_functions';
import { NO_FUNCTIONS } from './no_functions';

/** More would have every other message of a small model compact the conversation. */
const PREFIX_SHARE = 0.35;
/** The instructions have so much of the room even where there are many functions. */
const INSTRUCTION_SHARE = 0.2;
/** A model that has no more room than that beside its functions can't do anything with them. */
const MOST_FUNCTIONS = 0.5;

/** The part of a prompt that stands before the conversation. */
export interface PromptPrefix {
  instructions: string;
  functions: readonly ModelFunction<AnswerParts>[];
  /** The memories that stand in the instructions. */
  memories: readonly StoredMemory[];
  tokens: number;
}

const EVERYTHING: LeftOut = new Set(['profile', 'memories', 'group', 'documents']);

/** Tells a model with that much room what it is there for, and leaves most of it to the conversation. */
export function writePromptPrefix(daemon: AnswerParts, session: SessionRecord, room: number): PromptPrefix {
  const listFunctions = (leftOut: LeftOut) =>
    modelFunctions.filter((candidate) => candidate.isOffered(daemon, session, leftOut));
  const functionTokens = countFunctions(listFunctions(EVERYTHING));
  const hasFunctions = functionTokens <= room * MOST_FUNCTIONS;
  const left = room * PREFIX_SHARE - (hasFunctions ? functionTokens : 0);
  const task = describeTask(daemon, session, Math.max(left, room * INSTRUCTION_SHARE));
  const functions = hasFunctions ? listFunctions(task.leftOut) : [];
  const isWithout = !hasFunctions && functionTokens > 0;
  const instructions = task.instructions + (isWithout ? NO_FUNCTIONS : '');
  return {
    instructions,
    functions,
    memories: task.memories,
    tokens: countPrefix({ instructions, functions }),
  };
}
