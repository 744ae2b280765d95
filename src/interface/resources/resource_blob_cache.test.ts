/*
 * Tests the blob cache through a scripted bridge, so that the real read operations run against
 * answers chosen by each test. Together the tests fix its contract: one read is shared by all who
 * ask, acquired resources are counted until released, and failures are remembered for a while.
 * They also separate two ways to get fresh bytes, invalidating and renewing, which treat an
 * address still in use differently. Timers are faked throughout, and object URLs are real ones of
 * Node.
 */
import { resolveObjectURL } from 'node:buffer';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { onDaemonStatusChanged } from '../data/daemon_status';
import type { DesktopBridge } from '../data/page';
import { readAttachment, readProjectResource } from '../data/resource_operations';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { getWindowConfig } from '../data/window_operations';
import { createResourceBlobCache } from './resource_blob_cache';

const MEGABYTE = 1024 * 1024;

function openCache(members: DesktopBridge) {
  const bridge = scriptBridge(members);
  const cache = createResourceBlobCache({
    readProjectResource,
    readAttachment,
    // An address containing `list` answers like a playlist, so a test chooses through the
    // artifact's id.
    readStart: async (address) => new TextEncoder().encode(address.includes('list') ? '#EXTM3U' : ''),
    getWindowConfig,
    onDaemonStatusChanged,
  });
  // Counts calls that reached the bridge; `readStart` is replaced above and does not show up here.
  const readCount = () => bridge.calls.filter(([member]) => member.startsWith('read')).length;
  return { bridge, cache, readCount };
}

/**
 * The empty type leaves it to the file's name to tell one, and the text doubles as etag, so
 * changed content has a changed tag.
 */
const bytesOf = (text: string) => ({
  ok: true as const,
  mime: '',
  etag: text,
  bytes: new TextEncoder().encode(text),
});
/**
 * Node finds no blob for an object URL that has been revoked.
 */
const isShown = (address: string) => resolveObjectURL(address) !== undefined;

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('reads a file once for all who show it', async () => {
  const { cache, readCount } = openCache({ readProjectResource: async () => bytesOf('a') });
  const scope = { sessionId: 's' };
  const [first, second] = await Promise.all([
    cache.acquireProjectResource('p', 'a.png', scope),
    cache.acquireProjectResource('p', 'a.png', scope),
  ]);
  // Identity matters here: both callers hold the same object, not equal copies.
  expect(first).toBe(second);
  expect(first).toEqual({
    blobUrl: expect.stringMatching(/^blob:/),
    blob: expect.any(Blob),
    mime: 'image/png',
    etag: 'a',
    byteLength: 1,
    path: 'a.png',
    projectId: 'p',
    sessionId: 's',
  });
  expect(readCount()).toBe(1);
  // Without the session the same path finds nothing, so the scope is part of what identifies a
  // file.
  expect(cache.peekProjectResource('p', 'a.png')).toBeNull();
  expect(cache.retainCachedProjectResource('p', 'a.png', scope)).toBe(first);
  await expect(cache.acquireProjectResource('', 'a.png')).rejects.toThrow('缺少资源所属身份。');
});

it('takes a playlist for a text, though it calls itself a film', async () => {
  const { cache } = openCache({
    readProjectResource: async ({ path }) => ({
      ...bytesOf(path === 'a.mp4' ? '#EXTM3U\n' : ' #EXTM3U'),
      mime: 'video/mp4',
    }),
  });
  // The artifacts bring their own endpoint, so no daemon has to be connected.
  const endpoint = 'http://127.0.0.1:1';
  const found = await Promise.all([
    cache.acquireProjectResource('p', 'a.mp4'),
    cache.acquireProjectResource('p', 'b.mp4'),
    cache.acquireTaskArtifact({ execId: 'list', index: 0, filename: 'a.mp4', endpoint }),
    cache.acquireTaskArtifact({ execId: 'film', index: 0, filename: 'a.mp4', endpoint }),
  ]);
  // `b.mp4` fails the check because of the space before its `#EXTM3U`.
  expect(found.map(({ isPlaylist = false }) => isPlaylist)).toEqual([true, false, true, false]);
});

it('frees what nobody shows, large media first', async () => {
  const sizes: Record<string, number> = { 'film.mp4': 10, 'photo.png': 10, 'old.png': 40, 'new.png': 40 };
  const { cache } = openCache({
    readProjectResource: async ({ path }) => ({
      ...bytesOf(path),
      bytes: new Uint8Array((sizes[path] ?? 0) * MEGABYTE),
    }),
  });
  const show = (path: string) => cache.acquireProjectResource('p', path);
  const film = await show('film.mp4');
  // The second acquisition means that two releases are needed before the film may go.
  await show('film.mp4');
  cache.releaseResource(film);
  expect(isShown(film.blobUrl)).toBe(true);
  cache.releaseResource(film);
  // The film goes with its last release, although at 10 MB it is smaller than the image that stays
  // below.
  expect(isShown(film.blobUrl)).toBe(false);

  const images = [await show('photo.png'), await show('old.png'), await show('new.png')];
  for (const image of images) cache.releaseResource(image);
  // The three images make 90 MB. The two released first are freed, and the newest, with 40 MB,
  // stays.
  expect(images.map(({ blobUrl }) => isShown(blobUrl))).toEqual([false, false, true]);

  const small = await Promise.all(Array.from({ length: 97 }, (_, index) => show(`${index}.txt`)));
  // `1.txt` is released before the others, and it alone is freed although `0.txt` was loaded
  // earlier: the order of release decides, not that of loading.
  cache.releaseResource(small[1]);
  for (const file of small) if (file !== small[1]) cache.releaseResource(file);
  expect(small.filter(({ blobUrl }) => !isShown(blobUrl))).toEqual([small[1]]);
});

it('shows the fresh bytes of a file that changed while it was read', async () => {
  // Each read waits here until the test answers it, which allows a change to fall in the middle of
  // one.
  const answers: ((text: string) => void)[] = [];
  const { cache } = openCache({
    readProjectResource: () => new Promise((resolve) => answers.push((text) => resolve(bytesOf(text)))),
  });
  const shown = [cache.acquireProjectResource('p', 'a.txt'), cache.acquireProjectResource('p', 'a.txt')];
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // Another file's change must not cause a second read; the next line, for the file itself, does.
  cache.invalidateProjectResources('p', 'b.txt');
  cache.invalidateProjectResources('p', 'a.txt', {});
  // The outdated answer is thrown away and the file read again, while both callers keep waiting on
  // their first promise.
  answers[0]?.('old');
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]?.('new');
  const [first, second] = await Promise.all(shown);
  expect(await first?.blob?.text()).toBe('new');

  cache.releaseResource(first);
  // One of the two acquisitions is still unreleased, yet invalidating revokes the address.
  cache.invalidateProjectResources('p');
  expect(isShown(second?.blobUrl ?? '')).toBe(false);
});

it('reads a file again on demand, and leaves what is shown of it', async () => {
  let text = 'old';
  const { cache } = openCache({ readProjectResource: async () => bytesOf(text) });
  // Renewing makes the next acquisition read again, without dropping what is held.
  const read = () => {
    cache.renewProjectResource('p', 'a.md');
    return cache.acquireProjectResource('p', 'a.md', { turnId: 't' });
  };
  const old = await read();
  // An unchanged file gives back the same object, so those who show it need not change.
  expect(await read()).toBe(old);
  text = 'new';
  expect(await (await read()).blob?.text()).toBe('new');
  // Unlike after an invalidation, the old address still works for whoever holds it.
  expect(isShown(old.blobUrl)).toBe(true);
});

it('asks again for a broken file only after a while or on demand', async () => {
  const refused = { ok: false, errorCode: 'FORBIDDEN', message: 'Outside the project' } as const;
  const { cache, readCount } = openCache({ readProjectResource: async () => refused });
  // Turns the rejection into a value, so that the error's fields can be compared.
  const attempt = () => cache.acquireProjectResource('p', 'a.txt').catch((error) => error);
  expect(await attempt()).toMatchObject({ errorCode: 'FORBIDDEN', message: 'Outside the project' });
  // At exactly 15 seconds the remembered failure still answers; one millisecond later the file is
  // read again.
  vi.advanceTimersByTime(15_000);
  expect(await attempt()).toMatchObject({ errorCode: 'FORBIDDEN' });
  expect(readCount()).toBe(1);
  vi.advanceTimersByTime(1);
  await attempt();
  cache.clearResourceFailure('p', 'a.txt');
  await attempt();
  cache.invalidateProjectResources('p');
  await attempt();
  // One read each for the first attempt, the elapsed time, the cleared failure and the
  // invalidation.
  expect(readCount()).toBe(4);
});

it('reads six resources at a time', async () => {
  const answers: (() => void)[] = [];
  const { cache, readCount } = openCache({
    readAttachment: () =>
      new Promise((resolve) => answers.push(() => resolve({ ok: true, mime: '', bytes: new Uint8Array(1) }))),
  });
  // Eight are asked for but six reads start. One answer frees one place, so the seventh starts and
  // the eighth still waits.
  const shown = Array.from({ length: 8 }, (_, index) => cache.acquireAttachment(`a${index}`, 's'));
  await vi.waitFor(() => expect(readCount()).toBe(6));
  answers[0]?.();
  await shown[0];
  await vi.waitFor(() => expect(readCount()).toBe(7));
});

it("follows the daemon's artifacts to its new address", async () => {
  let daemonUrl = 'http://127.0.0.1:1';
  const { bridge, cache } = openCache({
    getWindowConfig: async () => ({ windowId: 'w', daemonUrl, appEnv: 'dev', appVersion: '1' }),
  });
  // Reads `daemonUrl` when called, so changing the variable and calling again plays a daemon that
  // moved.
  const connect = () =>
    bridge.push('onDaemonStatusChanged', { state: 'connected', daemonUrl, error: null, daemonInfo: null });
  const artifact = { execId: 'e 1', index: 0, filename: 'a.mp3', taskId: ' t ' };
  connect();
  const [first, same] = await Promise.all([
    cache.acquireTaskArtifact(artifact),
    cache.acquireTaskArtifact(artifact),
  ]);
  expect(first).toBe(same);
  // The task id is trimmed and the space in `e 1` written as `+`.
  expect(first).toMatchObject({
    blobUrl: 'http://127.0.0.1:1/api/v1/tasks/artifact?execId=e+1&index=0&taskId=t',
    mime: 'audio/mpeg',
  });
  cache.releaseResource(first);
  // Reconnecting at the same address keeps the released artifact in the cache.
  connect();
  expect(cache.peekTaskArtifact('e 1', 0)).toBe(first);

  daemonUrl = 'http://127.0.0.1:2';
  connect();
  // Its address led to the old daemon, so the entry is dropped and the next acquisition builds a
  // new one.
  expect(cache.peekTaskArtifact('e 1', 0)).toBeNull();
  expect((await cache.acquireTaskArtifact(artifact)).blobUrl).toMatch(/^http:\/\/127\.0\.0\.1:2\//);
  daemonUrl = '';
  // Index 1 has not been acquired yet, so an endpoint is needed and the empty one is refused.
  await expect(cache.acquireTaskArtifact({ ...artifact, index: 1 })).rejects.toThrow(
    'Daemon endpoint is unavailable.',
  );
});
