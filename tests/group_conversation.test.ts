/*
 * Takes a group through one long conversation in the window: delegation, a member's own chat, a
 * queued message and the death of the daemon in the middle of a turn. createGroup prepares the
 * group through the bridge; after that the messages are typed and hears reads what is visible. The
 * steps build on each other, since the checks of order and number look at the whole conversation
 * so far.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { byId, eventually, findDaemon, waitUntilConnected } from './harness';

let application: RunningApplication;
beforeAll(async () => {
  application = await launchApplication();
  await waitUntilConnected(application);
});
afterAll(() => application.stop());

/** A group of the first two agents, led by the first one, beside an empty one; answers its id and that of its other member. */
const createGroup = () =>
  application.page.evaluate(async () => {
    const bridge = window.reraviziVesktop;
    const [space] = await bridge.listSpaces();
    const spaceId = space?.id ?? '';
    const group = { spaceId, description: '', assetFolder: '/' };
    await bridge.createTeam({ ...group, title: 'Archive' });
    const { id: teamId } = await bridge.createTeam({ ...group, title: 'Press' });
    for (const agent of (await bridge.listAgents({ spaceId })).slice(0, 2)) {
      await bridge.addTeamMember({ spaceId, teamId, agentId: agent.id, title: 'Editor' });
    }
    // The lead and the floating button are addressed by member id, not by agent id, so the group
    // is read back once both have joined.
    const { members = [] } = await bridge.getTeam({ spaceId, teamId });
    const [leadId = '', memberId = ''] = members.map(({ id }) => id);
    await bridge.setTeamLead({ spaceId, teamId, memberId: leadId });
    return { teamId, memberId };
  });

it('talks to the lead of a group, follows its members, and goes on after the daemon has died', async () => {
  const { page } = application;
  const click = async (id: string) => (await page.waitForSelector(byId(id), { visible: true }))?.click();
  const say = async (text: string, { isQueued = false } = {}) => {
    await click('chat-composer-input');
    await page.keyboard.type(text);
    // Held only around Enter, so that it changes how the message is sent and not what is typed.
    if (isQueued) await page.keyboard.down('Alt');
    await page.keyboard.press('Enter');
    if (isQueued) await page.keyboard.up('Alt');
  };
  // Items that are in the document but not displayed are left out, so a hidden chat cannot satisfy
  // hears.
  const conversation = () =>
    page.$$eval('[data-slot="message-item"]', (items) =>
      items
        .filter((item) => item.checkVisibility())
        .map((item) => item.textContent)
        .join('\n'),
    );
  const hears = (words: string) =>
    eventually(`"${words}"`, async () => (await conversation()).includes(words));
  const { teamId, memberId } = await createGroup();
  await page.evaluate(() => {
    localStorage.setItem('tessarin-locale', 'en-US');
    location.hash = '#work';
  });
  // The stored locale and the hash both outlast the reload, so the page comes up in English at the
  // work screen and meets the groups made through the bridge.
  await page.reload();
  await click(`project-group-card-${teamId}`);

  await say('delegate this');
  await hears('A colleague is better at this.');
  await click(`floating-agent-${memberId}`);
  await hears('the answer is 42');
  await page.waitForSelector(`${byId('owner-chat-item')} [role="status"]`, { visible: true });
  await click('session-back-to-channel');
  await hears('My colleague is done');

  await say('silence 4');
  await hears('moment of silence');
  // Sent before the table but with Alt, so it has to wait longer: the order checked below wants
  // the table's Quarter ahead of Pythagoras.
  await say('math', { isQueued: true });
  await say('table');
  await hears('Pythagoras');
  const text = await conversation();
  const places = ['delegate', 'silence 4', 'I am back.', 'Quarter', 'Pythagoras'].map((word) =>
    text.indexOf(word),
  );
  // toSorted leaves places alone and returns a copy to compare with. A later word that is missing
  // has the index -1, which breaks the order too.
  expect(places).toEqual(places.toSorted((left, right) => left - right));
  expect(text.match(/silence 4/g)).toHaveLength(1);

  await say('silence');
  // One moment of silence is left from the earlier turn. The second one makes split return three
  // parts, which shows that the new turn runs before the daemon is killed.
  await eventually(
    'another silence',
    async () => (await conversation()).split('moment of silence').length === 3,
  );
  process.kill(findDaemon(application) ?? 0, 'SIGKILL');
  await eventually('a new daemon', () => findDaemon(application));
  await waitUntilConnected(application);
  // The interrupted turn must not go on looking as if it ran.
  await page.waitForSelector(byId('composer-stop-button'), { hidden: true });
  await say('code');
  await hears('fibonacci');
  // The table from before the kill must be neither lost nor shown twice.
  expect((await conversation()).match(/Quarter/g)).toHaveLength(1);
});
