/*
 * Runs chats through the page's bridge against one application that the tests share, and checks
 * what the page receives. startChat leaves a growing list of envelopes on window under the request
 * id; seenBy copies it out, and endOf polls such copies until a closing envelope appears. Because
 * the list lives in the page, request ids must differ within the file and the page must not reload
 * during a chat. The last test kills the daemon, so it waits for a new one before it chats again.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { eventually, findDaemon, waitUntilConnected } from './harness';

let application: RunningApplication;
beforeAll(async () => {
  application = await launchApplication();
  await waitUntilConnected(application);
});
afterAll(() => application.stop());

/** Starts a chat in the page and collects its envelopes there, as a screen does. */
async function startChat(requestId: string, userPrompt: string) {
  // The function is sent to the page as source text, so it sees its arguments and the page's
  // globals but nothing of this module.
  return application.page.evaluate(
    async (id, prompt) => {
      const bridge = window.reraviziVesktop;
      const [project] = (await bridge.listProjects()) as { id: string }[];
      const projectId = project?.id ?? '';
      const { sessionId = '' } = await bridge.createSession({ projectId });
      const seen: unknown[] = [];
      // Puts the array itself on window, not a copy, so that what the listener pushes later is
      // there for seenBy.
      Object.assign(window, { [id]: seen });
      // Subscribed before the chat starts, or the first envelopes could be missed. The listener
      // stays on afterwards and hears later chats too, hence the filter by id.
      bridge.onChatStreamEvent((envelope) => {
        if (envelope.requestId === id) seen.push(envelope);
      });
      await bridge.startChat({
        requestId: id,
        sessionId,
        projectId,
        userPrompt: prompt,
        spaceId: 'spc_default_workstation',
        mode: 'solo',
      });
      return { sessionId, projectId };
    },
    requestId,
    userPrompt,
  );
}

interface SeenEnvelope {
  type: string;
  seq?: number;
  error?: string;
  event?: { eventType: string; firstSeq?: number; delta?: string; callId?: string; approvalId?: string };
}

/**
 * Each call brings over a snapshot; a probe has to call again to see more.
 */
const seenBy = (requestId: string) =>
  application.page.evaluate((id) => Reflect.get(window, id), requestId) as Promise<SeenEnvelope[]>;

/**
 * Accepts whichever closing type comes first, so a chat that fails unexpectedly breaks the test at
 * once instead of running into the timeout.
 */
const endOf = (requestId: string) =>
  eventually(`the end of ${requestId}`, async () =>
    (await seenBy(requestId)).find(({ type }) => ['completed', 'cancelled', 'error'].includes(type)),
  );

describe('a conversation through the bridge', () => {
  it('streams an answer, numbered without gaps, and keeps it in the history', async () => {
    const scope = await startChat('plain', 'Hello there');
    expect(await endOf('plain')).toMatchObject({ type: 'completed' });
    const events = (await seenBy('plain')).filter(({ type }) => type === 'event');
    // Text for which the page had no time comes in one event, with the numbers of its first and its last piece.
    const firsts = events.map(({ seq, event }) => event?.firstSeq ?? seq);
    // Each event must begin one after the last number of the event before it. With seq 0, 3
    // (firstSeq 1) and 4, both sides are [0, 1, 4]. Without events the right side is still [0], so
    // an empty list fails.
    expect(firsts).toEqual([0, ...events.slice(0, -1).map(({ seq = 0 }) => seq + 1)]);
    const history = await application.page.evaluate(
      (session) => window.reraviziVesktop.getSessionHistory(session),
      scope,
    );
    expect(JSON.stringify(history)).toContain('Hello there');
  });

  it('waits for an approval, takes what the user throws in, and stops when it is told to', async () => {
    const sees = (requestId: string, eventType: string) =>
      eventually(eventType, async () =>
        (await seenBy(requestId)).map(({ event }) => event).find((event) => event?.eventType === eventType),
      );
    await startChat('asking', 'approval');
    const { callId, approvalId } = await sees('asking', 'turn_suspended_for_approval');
    await application.page.evaluate(
      (approval) => window.reraviziVesktop.resolveApproval({ ...approval, approved: true }),
      { callId, approvalId },
    );
    expect(await endOf('asking')).toMatchObject({ type: 'completed' });

    const scope = await startChat('silent', 'silence');
    // Only a running turn can be steered; the first envelope shows that it has begun.
    await eventually('the start of the turn', async () => (await seenBy('silent')).length > 0);
    await application.page.evaluate(
      (session) => window.reraviziVesktop.steerChat({ ...session, steerContent: 'Say something' }),
      scope,
    );
    await sees('silent', 'steer_pending');
    await application.page.evaluate(() => window.reraviziVesktop.stopChat('silent'));
    expect(await endOf('silent')).toMatchObject({ type: 'cancelled' });
  });

  it('ends a chat with an error when the daemon dies, and serves the next one', async () => {
    await startChat('broken', 'silence');
    await eventually('the start of the turn', async () => (await seenBy('broken')).length > 0);
    const daemon = findDaemon(application);
    if (daemon === undefined) throw new Error('No daemon found.');
    process.kill(daemon, 'SIGKILL');
    expect(await endOf('broken')).toMatchObject({ type: 'error' });
    // findProcesses leaves out zombies, so the killed process cannot pass for the new daemon while
    // it waits to be reaped.
    await eventually('a new daemon', () => findDaemon(application));
    await waitUntilConnected(application);
    await startChat('after', 'Hello again');
    expect(await endOf('after')).toMatchObject({ type: 'completed' });
  });
});
