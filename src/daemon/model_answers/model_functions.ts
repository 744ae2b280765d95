/*
 * Joins the agent and team functions into one list.
 */
import { agentFunctions } from '../agents/agent_functions';
import type { ModelFunction } from '../models/model_function';
import { teamFunctions } from '../teams/team_functions';
import type { AnswerParts } from './answer_parts';

/**
 * Copied once on load: later additions to either source list don't appear here.
 */
export const modelFunctions: readonly ModelFunction<AnswerParts>[] = [...agentFunctions, ...teamFunctions];
