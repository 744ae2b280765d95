/*
 * Spreads the parts of the chat into one flat namespace: keys don't name their part, and a later
 * part would overwrite an equal key of an earlier one.
 */
import { composer } from './chat/composer';
import { context } from './chat/context';
import { modelChoice } from './chat/model_choice';
import { previews } from './chat/previews';
import { squad } from './chat/squad';
import { timeline } from './chat/timeline';
import { toolNames } from './chat/tool_names';
import { toolSummaries } from './chat/tool_summaries';
import { toolVerbs } from './chat/tool_verbs';

export const chat = {
  ...timeline,
  ...modelChoice,
  ...composer,
  ...squad,
  ...context,
  ...previews,
  ...toolNames,
  ...toolSummaries,
  ...toolVerbs,
};
