/*
 * Runs the service against a recorded daemon that answers real HTTP requests, with a menu that
 * merely collects the arguments of each build. The tests set the daemon's `answer`, refresh, and
 * compare the collected builds. A refresh that must not touch the menu therefore shows as a
 * missing entry, not as a different one.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { RecordedDaemon } from '../../openservice/testing/recorded_daemon';
import { SpaceMenuService } from './space_menu_service';

const daemon = new RecordedDaemon();
beforeAll(() => daemon.start());
afterAll(() => daemon.stop());

let menus: unknown[];
beforeEach(() => {
  menus = [];
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

const menu = { buildApplicationMenu: (...built: unknown[]) => void menus.push(built) };
const service = new SpaceMenuService(menu, () => daemon.binding.connection);

it('the menu lists the spaces, and keeps its list when one of them or the daemon is bad', async () => {
  daemon.answer = {
    body: {
      spaces: [
        { id: ' a ', name: ' ' },
        { id: 'b', name: ' Home ' },
      ],
    },
  };
  await service.refreshApplicationMenuSpaces('en-US');
  // The first answer pairs a good space with one whose id is blank, the second is a plain server
  // error. Both refreshes resolve without building, so the one menu from before stays.
  for (const answer of [{ body: { spaces: [{ id: 'b', name: 'Home' }, { id: ' ' }] } }, { status: 500 }]) {
    daemon.answer = answer;
    await service.refreshApplicationMenuSpaces('en-US');
  }
  expect(menus).toEqual([
    [
      'en-US',
      {
        spaces: [
          { id: ' a ', name: '' },
          { id: 'b', name: 'Home' },
        ],
      },
    ],
  ]);
});

it('of overlapping refreshes the latest counts, whenever it is answered', async () => {
  const waiting: ServerResponse[] = [];
  daemon.answer = (_line, response) => {
    waiting.push(response);
    return undefined;
  };
  const refreshes = (['zh-CN', 'en-US'] as const).map((locale) =>
    service.refreshApplicationMenuSpaces(locale),
  );
  await vi.waitFor(() => expect(waiting).toHaveLength(2));
  // Whichever answer comes first, only the refresh started last, number 2 with `en-US`, still
  // equals the counter; number 1 is dropped.
  for (const response of waiting.reverse()) response.end('{"spaces":[]}');
  await Promise.all(refreshes);
  expect(menus).toEqual([['en-US', { spaces: [] }]]);
});

it('without a daemon there are no spaces', async () => {
  await new SpaceMenuService(menu, () => undefined).refreshApplicationMenuSpaces('zh-CN');
  expect(menus).toEqual([['zh-CN', { spaces: [] }]]);
});
