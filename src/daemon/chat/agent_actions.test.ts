/*
 * Checks when `AgentActions.runTool` may start a tool: not after a stop, and not unasked unless
 * the turn holds that freedom. The tests share one settings object and one approval desk, so a
 * switch of the tool policy stays in force for the steps after it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { ApprovalDesk } from '../approvals/approval_desk';
import { AttachmentStore } from '../attachments/attachment_store';
import { FeedbackStore } from '../feedback/feedback_store';
import { scriptedModels } from '../providers/scripted_models';
import { SpaceSettings } from '../settings/space_settings';
import { SpaceStore } from '../spaces/space_store';
import { ArtifactStore } from '../tasks/artifact_store';
import { TaskStore } from '../tasks/task_store';
import { EventHub } from '../wire/event_hub';
import { AgentActions } from './agent_actions';
import { Turn } from './turn';

const folder = mkdtempSync(join(tmpdir(), 'tessarin-actions-'));
afterAll(() => rmSync(folder, { recursive: true }));

const events = new EventHub();
const settings = new SpaceSettings(folder);
const approvals = new ApprovalDesk();
const services = {
  approvals,
  artifacts: new ArtifactStore(folder),
  attachments: new AttachmentStore(folder),
  events,
  feedback: new FeedbackStore(folder),
  spaces: new SpaceStore(folder),
  settings,
  tasks: new TaskStore(folder, () => {}),
  assignWork: () => null,
};
const session = {
  sessionId: 's',
  projectId: 'p',
  title: '',
  createdAtUnixMs: 0,
  updatedAtUnixMs: 0,
  archived: false,
};
const chosen = {
  model: scriptedModels[0],
  reasoningEffort: null,
  serviceTier: null,
  target: { groupId: null, providerInstanceId: null, modelId: null },
  fallbacks: [],
  missingGroupId: null,
};
const call = { name: 'file.write', arguments: {} };

test('starts no tool once the user has stopped the turn, however late the others hear of the call', async () => {
  // Stops the turn while the call is being reported, the last moment before the tool would start.
  // The check at the top of `runTool` has passed by then, so only the one after the report can
  // catch this.
  class StoppedTurn extends Turn {
    override emit(eventType: string): undefined {
      if (eventType === 'tool_executing') this.stop();
    }
  }
  const run = vi.fn();
  const actions = new AgentActions(new StoppedTurn(session, 'r', chosen, events), services);
  await expect(actions.runTool(call, run)).rejects.toThrow('aborted');
  expect(run).not.toHaveBeenCalled();
});

test('asks as the turn has begun, and again as soon as the user wants to be asked', async () => {
  const allowEverything = (yoloModeEnabled: boolean) => settings.update({ toolPolicy: { yoloModeEnabled } });
  const begin = () => new AgentActions(new Turn(session, 'r', chosen, events), services);
  const isAsked = async (actions: AgentActions) => {
    // Not awaited yet: `runTool` goes as far as handing in its question without a pause, so the
    // desk can be read at once. Awaiting it here would hang, because the approval is given only
    // below.
    const running = actions.runTool({ ...call, approvalReason: 'It writes.' }, () => 'Done');
    const [question] = approvals.list(null);
    if (question) approvals.resolve(question, { isApproved: true, reason: null });
    await running;
    return question !== undefined;
  };
  // Must come before the switch, as the constructor takes the turn's freedom from the settings.
  const careful = begin();
  allowEverything(true);
  const free = begin();
  const asked = [await isAsked(careful), await isAsked(free)];
  allowEverything(false);
  asked.push(await isAsked(free));
  allowEverything(true);
  asked.push(await isAsked(free), await isAsked(begin()));
  // The careful turn is asked although everything is allowed by then, and the free one is not.
  // Once the permission is withdrawn, the free turn is asked, and it stays so when the permission
  // returns; only a turn begun after that runs unasked.
  expect(asked).toEqual([true, false, true, true, false]);
});
