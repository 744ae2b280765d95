/*
 * Has a lead hand out work to two members and checks that the user's answer decides whose file is
 * written. The agents' model is a local service that asks work for its answers; work judges by the
 * request alone and keeps no state between calls. createGroup registers that service as a provider
 * before it gives its model to the agents. The test approves one question, denies the other, and
 * restarts the application on the same folder to find the conversation again.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { type PlannedAnswer, SERVICE_KEY, startModelService } from '../src/daemon/testing/model_service';
import { type JsonRecord, listOf, recordOf } from '../src/shared/api/json_record';
import { byId, eventually, waitUntilConnected } from './harness';

const QUESTION = byId('member-question');

/** The lead has each member write a file of its name; whoever has results tells them. */
function work(body: JsonRecord): PlannedAnswer {
  const conversation = listOf(body.messages).map(recordOf);
  // Only what follows the last user message counts, so results of an earlier turn do not end this
  // one. Without a user message the index is -1, and slice(-1) leaves just the last message.
  const messages = conversation.slice(conversation.findLastIndex(({ role }) => role === 'user'));
  const results = messages.flatMap(({ role, content }) => (role === 'tool' ? String(content) : []));
  // Comes before the tool calls below: an agent that has results must answer in words, or it would
  // call its tool again and again.
  if (results.length > 0) return { text: `What came of it: ${results.join(' ')}` };
  // The lead is recognised by the tool it is offered, not by its name.
  if (JSON.stringify(body.tools).includes('chat_send')) {
    const calls = ['agt_editor', 'agt_engineer'].map((recipient) => ({
      name: 'chat_send',
      arguments: { recipient, message: `Please write ${recipient}.md` },
    }));
    return { text: 'I hand it out.', calls };
  }
  // A member takes its file name from the task: "Please write agt_editor.md" gives agt_editor.md.
  // The ending is part of the pattern, so a bare agent id does not match.
  const [path = ''] = /agt_\w+\.md/.exec(JSON.stringify(messages.at(-1))) ?? [];
  return { text: '', calls: [{ name: 'file_write', arguments: { path, content: `The text of ${path}` } }] };
}

/** A group of three whose agents answer with a model of the service. */
const createGroup = ({ page }: RunningApplication, baseUrl: string, assetFolder: string) =>
  page.evaluate(
    async (address, key, folder) => {
      localStorage.setItem('tessarin-locale', 'en-US');
      const bridge = window.reraviziVesktop;
      const modelObjects = [{ id: 'steady', protocol: 'openai-compatible' }];
      const protocols = ['openai-compatible'];
      const provider = { name: 'Local', baseUrl: address, key, protocols, models: ['steady'], modelObjects };
      // Registered before the agents are saved, as their model is named after it: Local/steady is
      // the provider's name, a slash and the model's id.
      await bridge.upsertCustomProvider(provider);
      const [{ id: spaceId = '' } = {}] = await bridge.listSpaces();
      const group = { spaceId, title: 'Press', description: '', assetFolder: folder };
      const { id: teamId } = await bridge.createTeam(group);
      for (const id of ['agt_lead', 'agt_editor', 'agt_engineer']) {
        await bridge.saveAgent({ spaceId, agent: { id, model: 'Local/steady' } });
        await bridge.addTeamMember({ spaceId, teamId, agentId: id, title: `Post of ${id}` });
      }
      const { members = [] } = await bridge.getTeam({ spaceId, teamId });
      await bridge.setTeamLead({ spaceId, teamId, memberId: members[0]?.id ?? '' });
      return teamId;
    },
    baseUrl,
    SERVICE_KEY,
    assetFolder,
  );

it('has the lead of a group hand out work, and its members write what the user allows', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-group-'));
  // Lies inside the application's folder, so removing that one at the end clears both.
  const shared = join(folder, 'shared');
  mkdirSync(shared);
  const service = await startModelService(work, { alternatingRoles: true });
  // The restart replaces this variable. hears reads it anew at each probe and so looks at the
  // current window.
  let application = await launchApplication({ folder });
  const hears = (text: string) =>
    eventually(text, () =>
      application.page.$$eval(
        '[data-slot="message-item"]',
        (items, wanted) => items.some((item) => item.checkVisibility() && item.textContent.includes(wanted)),
        text,
      ),
    );
  try {
    await waitUntilConnected(application);
    const teamId = await createGroup(application, service.baseUrl, shared);
    const { page } = application;
    await page.evaluate((id) => {
      location.hash = `#work?teamId=${id}&tab=conversation`;
    }, teamId);
    await page.reload();
    await page.locator(byId('chat-composer-input')).click();
    await page.keyboard.type('Prepare the launch');
    await page.keyboard.press('Enter');

    // Both work at the same time, and ask one after the other.
    await page.waitForSelector(`${QUESTION} ::-p-text(1 more waiting)`);
    // Either member may ask first, so the file named in the question on show is noted; that is the
    // one approved next.
    const asker = await page.$eval(QUESTION, ({ textContent }) => /agt_\w+\.md/.exec(textContent)?.[0] ?? '');
    await page.locator(`${QUESTION} ${byId('approval-approve-button')}`).click();
    // Until this text goes, the answered question may still be on show, and the denial below could
    // hit it instead of the second.
    await page.waitForSelector(`${QUESTION} ::-p-text(1 more waiting)`, { hidden: true });
    // Whoever is at the files sees it, too.
    await page.locator(byId('detail-tab-files')).click();
    await page.waitForSelector(byId('chat-asks-mark'));
    await page.locator(byId('detail-tab-conversation')).click();
    await page.locator(`${QUESTION} ${byId('approval-deny-button')}`).click();
    // work repeats tool results in its answer, which is how the words of the denial get into a
    // message.
    await hears('The user denied this call');
    await page.waitForSelector(byId('chat-asks-mark'), { hidden: true });
    const files = ['agt_editor.md', 'agt_engineer.md'].map((name) => existsSync(join(shared, name)));
    // The approved file must hold its text, and only one of the two may exist: filter turns [true,
    // false] and [false, true] alike into [true], whoever asked first.
    expect([readFileSync(join(shared, asker), 'utf8'), files.filter(Boolean)]).toEqual([
      `The text of ${asker}`,
      [true],
    ]);

    await application.stop();
    application = await launchApplication({ folder });
    await application.page.evaluate((id) => {
      location.hash = `#work?teamId=${id}&tab=conversation`;
    }, teamId);
    // Nothing has been said since the restart, so the text must come from what was kept in the
    // folder.
    await hears('The user denied this call');
  } finally {
    await application.stop();
    await service.stop();
    // Comes last, when application and service have stopped writing; the retries help with files
    // that are still busy for a moment.
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
});
