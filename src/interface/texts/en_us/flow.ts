/*
 * English texts for the execution graph of a task and its nodes. Status words belong to this graph
 * alone: pending reads “Ready” here but “Not started” among the project tasks. The double-braced
 * count is a placeholder and must keep its name.
 */
import type { flow as reference } from '../zh_cn/flow';

export const flow: typeof reference = {
  title: 'Flow',
  emptyTitle: 'No flows yet',
  emptyDesc: 'Once an agent starts a task, its execution graph appears here.',
  selectFlow: 'Select a flow',
  nodeDetail: 'Node details',
  statusProposed: 'Awaiting decision',
  statusPending: 'Ready',
  statusRunning: 'Running',
  statusDone: 'Completed',
  statusFailed: 'Failed',
  statusBlocked: 'Blocked',
  claimedBy: 'Claimed by',
  unclaimed: 'Unclaimed',
  claimStatus: 'Claim status',
  dependencies: 'Dependencies',
  noDependencies: 'No dependencies',
  depsCount: '{{count}} dependencies',
  totalNodes: '{{count}} nodes',
  readOnlyNotice: 'This graph is read-only. Agents update the nodes.',
  governanceHint: 'Proposed nodes run only after you accept them.',
};
