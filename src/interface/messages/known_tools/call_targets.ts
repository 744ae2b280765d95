/*
 * Derives the short target text of a tool call for tools whose subject takes more than a plain
 * argument lookup. Each function takes the described call, looks first where its kind of tool
 * names the subject, and falls back to other arguments.
 */
import { recordOf } from '../../../shared/api/json_record';
import { inLocale } from '../../texts/bilingual_text';
import { truncateValue } from '../tool_text';
import {
  addressOrUri,
  argument,
  type DescribedCall,
  firstArgumentSummary,
  isInternalRunId,
  listArgument,
  pickArgument,
} from './call_arguments';

export const filePath = addressOrUri('path file filePath pattern title');

export function proposedPlan(call: DescribedCall): string {
  const items = listArgument(call, 'items');
  if (!items) return argument('title summary description')(call);
  // Only the first item can give its title; if that isn't text, three items read as `Plan items:
  // 3`.
  const { title } = recordOf(items[0]);
  const count = { zh: `共 ${items.length} 项计划`, en: `Plan items: ${items.length}` };
  return truncateValue(typeof title === 'string' ? title : inLocale(count));
}

export function changedItem(call: DescribedCall): string {
  const { content } = recordOf(listArgument(call, 'changes')?.[0]);
  return typeof content === 'string'
    ? truncateValue(content)
    : argument('content summary outcome taskId title')(call);
}

export function namedComponents(call: DescribedCall): string {
  const components = listArgument(call, 'components');
  if (!components) return argument('packageId')(call);
  // Components without a readable value are dropped before joining, so no stray commas appear.
  const names = components.map((component) => truncateValue(component)).filter(Boolean);
  return truncateValue(names.join(', '));
}

/** For tools of which nothing else is known. */
export function tellingArgument(call: DescribedCall): string {
  const value = pickArgument(call, 'description signature summary title name query url content');
  // The summary is tried only if no named argument has a value; `0` or `false` leads to an empty
  // target instead.
  const target = value === undefined ? firstArgumentSummary(call) : value || '';
  return isInternalRunId(String(target)) ? '' : truncateValue(target);
}
