/*
 * Gives screens an address for a project file, attachment or task artifact and shares it between
 * them by counting references. A request looks for the latest entry under its key, then for a
 * recent failure, then for a read already running, and only then starts a read through the
 * limiter. The bytes become a blob with an object URL, while a task artifact keeps its daemon
 * address and bypasses the shared loads and failures. Each successful acquire needs one release;
 * entries without references linger until eviction drops them. Invalidation frees entries at once,
 * whereas renewal merely hides the old version from later callers.
 */
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { Failure, failureDetails, isConnectionCode, messageOf } from '../../shared/api/failure';
import type { ProjectResourceRequest } from '../../shared/api/resource_records';
import type { WindowConfig } from '../../shared/api/window_records';
import { UNKNOWN_MEDIA_TYPE } from '../../shared/unknown_media_type';
import { onDaemonStatusChanged } from '../data/daemon_status';
import { readAttachment, readProjectResource } from '../data/resource_operations';
import { getWindowConfig } from '../data/window_operations';
import { createConcurrencyLimit } from '../stores/concurrency_limit';
import { inLocale } from '../texts/bilingual_text';
import { mediaKindFromMime, resolveMimeType } from './media_types';
import { isPlaylist, readStart } from './playlists';

/**
 * These two limits count only entries without references; what is on show is kept whatever its
 * size.
 */
const MAX_UNUSED_ENTRIES = 96;
const MAX_UNUSED_BYTES = 64 * 1024 * 1024;
/** Anything larger that is no image goes as soon as nobody shows it. */
const MAX_UNUSED_MEDIA_BYTES = 8 * 1024 * 1024;
const MAX_READS = 6;
const MAX_FAILURES = 512;
/**
 * Within this time the same error is thrown again without a read: after 10 s the caller gets the
 * stored one, after 16 s the file is read anew.
 */
const FAILURE_LIFETIME_MS = 15_000;

/** A resource under an address that the page can show. */
export interface CachedResource {
  blobUrl: string;
  /** Absent for a task's artifact, which the page loads from the daemon by itself. */
  blob?: Blob;
  mime: string;
  /** Shown as a text, whatever its name and type say. */
  isPlaylist?: true;
  etag: string;
  byteLength: number;
  path: string;
  projectId: string;
  sessionId?: string;
  turnId?: string;
  spaceId?: string;
  attachmentId?: string;
  taskId?: string;
  artifactIndex?: number;
}

export type ResourceScope = Pick<ProjectResourceRequest, 'sessionId' | 'turnId' | 'spaceId'>;

interface TaskArtifactInput {
  execId: string;
  index: number;
  filename: string;
  taskId?: string | null;
  mimeType?: string | null;
  /** The daemon's address, where the caller knows it. */
  endpoint?: string | null;
}

class ResourceError extends Failure {
  override name = 'ResourceError';

  constructor(
    message: string,
    readonly errorCode = '',
  ) {
    super(message, { code: errorCode || undefined });
  }
}

type ReadResult =
  | { ok: true; mime: string; etag?: string; bytes: Uint8Array<ArrayBuffer> }
  | { ok: false; errorCode: string; message: string };

interface ResourceClient {
  readProjectResource(request: ProjectResourceRequest): Promise<ReadResult>;
  readAttachment(request: { attachmentId: string; sessionId?: string | null }): Promise<ReadResult>;
  /** The beginning of what stands at an address. */
  readStart(address: string): Promise<Uint8Array>;
  getWindowConfig(): Promise<Pick<WindowConfig, 'daemonUrl'> | null>;
  onDaemonStatusChanged(callback: (status: DaemonStatusPayload) => void): () => void;
}

interface Source {
  /** The same for the same address, whatever the version of its content. */
  key: string;
  /** Only a project's files can be invalidated. */
  request?: ProjectResourceRequest;
  read(): Promise<ReadResult>;
  identity: Pick<CachedResource, 'path' | 'projectId'> & Partial<CachedResource>;
}

interface Entry {
  source: Pick<Source, 'key' | 'request'>;
  resource: CachedResource;
  references: number;
  /** Grows with every use of any entry. */
  lastUse: number;
}

interface Load {
  source: Source;
  /** Each caller gets a reference of its own when the load ends. */
  callers: number;
  result: Promise<CachedResource>;
}

interface FailedRead {
  source: Source;
  error: ResourceError;
  at: number;
}

/**
 * Null, undefined and the empty string give the same part, while the number 0 stays `0`. The
 * separator keeps `('a', 'bc')` apart from `('ab', 'c')`.
 */
const keyOf = (...parts: (string | number | null | undefined)[]) =>
  parts.map((part) => part ?? '').join('\0');

const scopeKeyOf = ({ spaceId, sessionId, turnId }: ResourceScope) => keyOf(spaceId, sessionId, turnId);

const projectKeyOf = (projectId: string, path: string, scope: ResourceScope) =>
  keyOf(projectId, scopeKeyOf(scope), path);

const attachmentKeyOf = (attachmentId: string, sessionId?: string | null) =>
  keyOf('attachment', sessionId, attachmentId);

const taskKeyOf = (execId: string, index: number) => keyOf('task', execId, index);

const withoutSlash = (address?: string | null) => (address ?? '').replace(/\/$/, '');

/**
 * Compares origins, which have no slash at the end, so the daemon's address must have gone through
 * `withoutSlash`. An address that can't be parsed counts as not served by it.
 */
const isServedBy = ({ resource }: Entry, daemonUrl: string) =>
  URL.canParse(resource.blobUrl) && new URL(resource.blobUrl).origin === daemonUrl;

/**
 * Either the stored type or the one told by the name is enough, so an image with an unhelpful type
 * still escapes the limit for large media.
 */
const isImage = ({ mime, path }: CachedResource) =>
  [mime, resolveMimeType(path)].some((type) => type.toLowerCase().startsWith('image/'));

function guessMimeFromName(filename: string, declaredType?: string | null): string {
  if (declaredType && declaredType !== UNKNOWN_MEDIA_TYPE) return declaredType;
  return resolveMimeType(filename);
}

/**
 * Holds the bytes of what the screens show: read once, shared by everybody who shows the same, and kept for a
 * while after. Whoever acquires a resource gives it back with `releaseResource`.
 */
export function createResourceBlobCache(client: ResourceClient) {
  /** By the address that the page shows. */
  const entries = new Map<string, Entry>();
  // By the source's key: the version that the next caller gets. Each entry here is in `entries`
  // too, but a renewed one stays in `entries` alone until it is freed or found unchanged.
  const latest = new Map<string, Entry>();
  // By key as well. `run` compares its load with the one here, so removing a load tells it that
  // its bytes are out of date.
  const loads = new Map<string, Load>();
  /** The oldest first. */
  const failures = new Map<string, FailedRead>();
  const limitReads = createConcurrencyLimit(MAX_READS);
  let uses = 0;
  let daemonUrl = '';

  // Counts the use and the references together. A release passes -1, which also makes the entry
  // the most recently used.
  function take(entry: Entry, references = 1): CachedResource {
    uses += 1;
    entry.references += references;
    entry.lastUse = uses;
    return entry.resource;
  }

  // Doesn't look at references, so a forced removal works on shown resources too. The first check
  // makes a second call for the same entry do nothing.
  function free(entry: Entry): void {
    const { blobUrl, blob } = entry.resource;
    if (entries.get(blobUrl) !== entry) return;
    entries.delete(blobUrl);
    // A newer version may have taken the key already and must stay reachable.
    if (latest.get(entry.source.key) === entry) latest.delete(entry.source.key);
    if (blob) URL.revokeObjectURL(blobUrl);
  }

  // Walks the unused entries from the most recently used to the oldest. The totals keep growing
  // past an entry freed for the limits, so everything older goes as well: unused images of 40, 30
  // and 1 MiB leave only the first, since 70 and 71 are over 64.
  function evict(): void {
    const unused = [...entries.values()]
      .filter(({ references }) => references === 0)
      .sort((left, right) => right.lastUse - left.lastUse);
    let count = 0;
    let bytes = 0;
    for (const entry of unused) {
      const { byteLength } = entry.resource;
      if (byteLength > MAX_UNUSED_MEDIA_BYTES && !isImage(entry.resource)) {
        free(entry);
        continue;
      }
      count += 1;
      bytes += byteLength;
      if (count > MAX_UNUSED_ENTRIES || bytes > MAX_UNUSED_BYTES) free(entry);
    }
  }

  function store(source: Entry['source'], resource: CachedResource, references: number): CachedResource {
    const entry: Entry = { source, resource, references: 0, lastUse: 0 };
    entries.set(resource.blobUrl, entry);
    latest.set(source.key, entry);
    // References come before `evict`, which would otherwise see the new entry as unused and might
    // free it.
    take(entry, references);
    evict();
    return resource;
  }

  // Turns the bytes into a blob, unless an entry with the same key and etag exists. That happens
  // after a renewal when the etag turns out unchanged: the old entry becomes the latest again and
  // keeps its address, and the new bytes are dropped.
  function storeBytes(
    { key, request, identity }: Source,
    answer: ReadResult & { ok: true },
    callers: number,
  ): CachedResource {
    const etag = identity.etag ?? answer.etag ?? '';
    const same = [...entries.values()].find(
      (entry) => entry.source.key === key && entry.resource.etag === etag,
    );
    if (same) {
      latest.set(key, same);
      return take(same, callers);
    }
    const isList = isPlaylist(answer.bytes);
    const mime = isList ? 'text/plain' : resolveMimeType(identity.path, answer.mime);
    const blob = new Blob([answer.bytes], { type: mime });
    const blobUrl = URL.createObjectURL(blob);
    const resource = {
      ...identity,
      blobUrl,
      blob,
      mime,
      ...(isList && { isPlaylist: isList }),
      etag,
      byteLength: blob.size,
    };
    return store({ key, request }, resource, callers);
  }

  // Ends a load for all its callers. A read that rejects is turned into a failed answer, so both
  // kinds of failure take one path. If the load has been removed from `loads`, it hands its
  // callers to `acquire`, which can join a newer load or start another; their references are then
  // counted there.
  async function run(load: Load): Promise<CachedResource> {
    const { source } = load;
    const { key } = source;
    const answer = await limitReads(source.read).catch(
      (error): ReadResult => ({
        ok: false,
        errorCode: failureDetails(error).code ?? '',
        message: messageOf(error),
      }),
    );
    // Invalidated while it was read: these bytes may be the old ones.
    if (loads.get(key) !== load) return acquire(source, load.callers);
    loads.delete(key);
    // Deleting before setting again puts a repeated failure at the end, which keeps the map in
    // order of age.
    failures.delete(key);
    if (answer.ok) return storeBytes(source, answer, load.callers);

    const error = new ResourceError(answer.message, answer.errorCode);
    // A lost connection says nothing about the resource, which may be had as soon as there is one again.
    if (isConnectionCode(answer.errorCode)) throw error;
    const [oldest] = failures.keys();
    if (failures.size >= MAX_FAILURES && oldest !== undefined) failures.delete(oldest);
    failures.set(key, { source, error, at: performance.now() });
    throw error;
  }

  async function acquire(source: Source, callers = 1): Promise<CachedResource> {
    const { key } = source;
    const entry = latest.get(key);
    if (entry) return take(entry, callers);
    const failure = failures.get(key);
    if (failure && performance.now() - failure.at <= FAILURE_LIFETIME_MS) throw failure.error;
    failures.delete(key);
    const running = loads.get(key);
    if (running) {
      running.callers += callers;
      return running.result;
    }
    // The delay lets `load` be assigned and registered before `run` uses it; a direct call would
    // touch the constant too early.
    const load: Load = { source, callers, result: Promise.resolve().then(() => run(load)) };
    loads.set(key, load);
    return load.result;
  }

  const findProjectEntry = (projectId: string, path: string, scope: ResourceScope) =>
    projectId ? latest.get(projectKeyOf(projectId, path, scope)) : undefined;

  // Artifacts point at the daemon itself, so when its address changes those from the old one are
  // freed, even while shown. Blobs hold their own bytes and stay.
  client.onDaemonStatusChanged((status) => {
    const address = withoutSlash(status.daemonUrl);
    if (address === '' || address === daemonUrl) return;
    daemonUrl = address;
    for (const entry of [...entries.values()]) {
      if (!entry.resource.blob && !isServedBy(entry, address)) free(entry);
    }
  });

  return {
    async acquireProjectResource(
      projectId: string,
      path: string,
      { sessionId, turnId, spaceId }: ResourceScope = {},
    ): Promise<CachedResource> {
      if (!projectId)
        throw new ResourceError(
          inLocale({ zh: '缺少资源所属身份。', en: 'It isn’t known whose file this is.' }),
        );
      const request = { projectId, path, sessionId, turnId, spaceId };
      return acquire({
        key: projectKeyOf(projectId, path, request),
        request,
        read: () => client.readProjectResource(request),
        identity: {
          path,
          projectId,
          ...(sessionId && { sessionId }),
          ...(turnId && { turnId }),
          ...(spaceId && { spaceId }),
        },
      });
    },

    /** Like acquiring, but only what is there already. */
    retainCachedProjectResource(
      projectId: string,
      path: string,
      scope: ResourceScope = {},
    ): CachedResource | null {
      const entry = findProjectEntry(projectId, path, scope);
      return entry ? take(entry) : null;
    },

    /** The resource if it is there already, without a reference to give back. */
    peekProjectResource: (
      projectId: string,
      path: string,
      scope: ResourceScope = {},
    ): CachedResource | null => findProjectEntry(projectId, path, scope)?.resource ?? null,

    // An attachment has no `request`, so invalidation and renewal pass it over, and its id serves
    // as the etag.
    acquireAttachment: (attachmentId: string, sessionId?: string | null): Promise<CachedResource> =>
      acquire({
        key: attachmentKeyOf(attachmentId, sessionId),
        read: () => client.readAttachment({ attachmentId, sessionId }),
        identity: {
          path: attachmentId,
          etag: attachmentId,
          attachmentId,
          projectId: sessionId || 'attachment',
          ...(sessionId && { sessionId }),
        },
      }),

    peekAttachment: (attachmentId: string, sessionId?: string | null): CachedResource | null =>
      latest.get(attachmentKeyOf(attachmentId, sessionId))?.resource ?? null,

    // Reads no content except the start of audio and video, to find playlists among them. With no
    // endpoint given, a known entry is taken as it stands; with one, it must come from that
    // origin.
    async acquireTaskArtifact(input: TaskArtifactInput): Promise<CachedResource> {
      const { execId, index, filename, mimeType } = input;
      const key = taskKeyOf(execId, index);
      const givenUrl = withoutSlash(input.endpoint);
      const known = latest.get(key);
      if (known && (givenUrl === '' || isServedBy(known, givenUrl))) return take(known);

      const base = givenUrl || withoutSlash((await client.getWindowConfig())?.daemonUrl);
      if (base === '') throw new ResourceError('Daemon endpoint is unavailable.');
      const taskId = input.taskId?.trim();
      const query = new URLSearchParams({ execId, index: String(index), ...(taskId && { taskId }) });
      const blobUrl = `${base}/api/v1/tasks/artifact?${query}`;
      const mime = guessMimeFromName(filename, mimeType);
      const isPlayed = ['audio', 'video'].includes(mediaKindFromMime(mime));
      // A file whose start can't be read now isn't shown either.
      const start = isPlayed ? await client.readStart(blobUrl).catch(() => null) : null;
      // The waits above let another caller store this key; a second entry at the same address
      // would replace the first and lose its references.
      const current = latest.get(key); // Perhaps made meanwhile.
      if (current && isServedBy(current, base)) return take(current);
      if (current) free(current);

      // With a length of 0 an artifact counts toward the 96 unused entries but adds nothing to
      // their bytes.
      const resource: CachedResource = {
        blobUrl,
        mime,
        ...(start && isPlaylist(start) && { isPlaylist: true }),
        etag: `${execId}:${index}:${base}`,
        byteLength: 0,
        path: filename,
        projectId: `exec:${execId}`,
        taskId: taskId || execId,
        artifactIndex: index,
      };
      return store({ key }, resource, 1);
    },

    peekTaskArtifact: (execId: string, index: number): CachedResource | null =>
      latest.get(taskKeyOf(execId, index))?.resource ?? null,

    // Finds the entry by address, not by key, so an older version can be given back after a
    // renewal. One already freed, or with no references left, is ignored, which keeps the count
    // from going below 0.
    releaseResource(resource?: CachedResource | null): void {
      const entry = resource ? entries.get(resource.blobUrl) : undefined;
      if (!entry || entry.references === 0) return;
      take(entry, -1);
      if (entry.references === 0) evict();
    },

    /** Forgets a project's files, or one of them, because they changed. */
    invalidateProjectResources(projectId: string, path?: string | null, scope?: ResourceScope | null): void {
      // No path means all paths and no scope all scopes; an empty scope object means just the
      // files without one.
      const isMeant = ({ request }: Pick<Source, 'request'>) =>
        request?.projectId === projectId &&
        (!path || request.path === path) &&
        (!scope || scopeKeyOf(request) === scopeKeyOf(scope));
      for (const entry of [...entries.values()]) if (isMeant(entry.source)) free(entry);
      for (const [key, { source }] of loads) if (isMeant(source)) loads.delete(key);
      for (const [key, { source }] of failures) if (isMeant(source)) failures.delete(key);
    },

    /** Has the next callers read the file again; whoever shows it keeps what was read before. */
    renewProjectResource(projectId: string, path: string): void {
      // `entries` is left alone, so addresses in use stay valid and can still be released.
      for (const sources of [latest, loads, failures]) {
        for (const [key, { source }] of sources) {
          const { request } = source;
          if (request?.projectId === projectId && request.path === path) sources.delete(key);
        }
      }
    },

    /** Lets the next caller try again at once. */
    clearResourceFailure(projectId: string, path: string, scope: ResourceScope = {}): void {
      failures.delete(projectKeyOf(projectId, path, scope));
    },
  };
}

export const resourceBlobCache = createResourceBlobCache({
  readProjectResource,
  readAttachment,
  readStart,
  getWindowConfig,
  onDaemonStatusChanged,
});
/**
 * The methods reach their state through the closure and not through `this`, so they can be taken
 * off the object.
 */
export const {
  acquireProjectResource,
  retainCachedProjectResource,
  peekProjectResource,
  acquireAttachment,
  peekAttachment,
  acquireTaskArtifact,
  peekTaskArtifact,
  releaseResource,
  invalidateProjectResources,
  renewProjectResource,
  clearResourceFailure,
} = resourceBlobCache;
