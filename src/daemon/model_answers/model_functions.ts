import { agentFunctions } from '../agents/agent_functions';
import type { ModelFunction } from '../models/model_function';
import type { AnswerParts } from './answer_parts';

export const modelFunctions: readonly ModelFunction<AnswerParts>[] = agentFunctions;
