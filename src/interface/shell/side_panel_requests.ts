/*
 * Answers two window events, one asking for an entity and one for a preview, by filling the side
 * panels. `textsOf` reduces an event's detail to its strings, and `previewTarget` turns those into
 * what a renderer expects. Both ways try a tab first and fall back to `openPreview` when `openTab`
 * answers false. An event is marked as taken while it is being dispatched, so whoever raised it
 * can tell at once.
 */
import { hasScheme } from '../../shared/addresses';
import { isRecord, type JsonRecord, recordOf } from '../../shared/api/json_record';
import type { RendererTarget } from '../../shared/api/window_records';
import { TEXT_RENDERER_ID } from '../../shared/core_extension';
import { OPEN_ENTITY_EVENT, OPEN_PREVIEW_EVENT } from '../navigation/open_requests';
import type { SidePanels } from '../rich_content/side_panels';
import { type BilingualText, inLocale } from '../texts/bilingual_text';

/**
 * Used only when a request names no MIME type. A language that isn't listed leaves the target
 * without one.
 */
const MIME_OF_LANGUAGE: Readonly<JsonRecord> = {
  audio: 'audio/mpeg',
  video: 'video/mp4',
  markdown: 'text/markdown',
  html: 'text/html',
};

interface RequestContext {
  routeId: string;
  spaceId: string | null;
  activeProjectId: string | null;
}

type TextRecord = Readonly<Record<string, string | undefined>>;

/** The members of an event's detail that hold a text. */
function textsOf(detail: unknown): TextRecord {
  const isText = (entry: [string, unknown]): entry is [string, string] => typeof entry[1] === 'string';
  return Object.fromEntries(Object.entries(recordOf(detail)).filter(isText));
}

/** The request as a plugin's renderer wants it. */
export function previewTarget(request: TextRecord, context: RequestContext): RendererTarget {
  const { title, text, language = '', teamId, scopeId, sessionId } = request;
  const firstOf = (...names: string[]) => names.map((name) => request[name]?.trim()).find(Boolean);
  const location = firstOf('path', 'uri', 'url');
  const mime = firstOf('mime', 'mimeType') ?? MIME_OF_LANGUAGE[language];
  const projectId = firstOf('projectId', 'teamId', 'scopeId') ?? context.activeProjectId;
  // An empty id counts as none here and gives way to the space on show.
  const spaceId = request.spaceId || context.spaceId;
  // A member without a value is left out altogether instead of being set to undefined. `text` is
  // compared with undefined because '' is the valid content of an empty file.
  return {
    ...(location && { [hasScheme(location) ? 'uri' : 'path']: location }),
    ...(title && { title }),
    ...(text !== undefined && { content: text }),
    ...(typeof mime === 'string' && { mime }),
    ...(projectId && { projectId }),
    ...(teamId && { teamId }),
    ...(scopeId && { scopeId }),
    ...(sessionId && { sessionId }),
    ...(spaceId && { spaceId }),
  };
}

/** A project group is a team to messages, and a flow to extensions. */
const shownKinds = ['agent', 'task', 'team', 'flow'] as const;
/**
 * Derived from the list, so a kind added there doesn't compile until `WAYS` and `GONE` have texts
 * for it.
 */
type EntityKind = (typeof shownKinds)[number];

const OPEN_GROUP = {
  zh: '在“项目”中打开这个项目组即可查看。',
  en: 'Open this group under Projects to see it.',
};
/** Hints at the screens of entities that no side panel can show. */
const WAYS: Readonly<Record<EntityKind, BilingualText>> = {
  agent: { zh: '在“智能体”中可以查看。', en: 'You find this agent under Agents.' },
  task: {
    zh: '它属于某个项目组的计划，打开该项目组即可查看。',
    en: 'It belongs to the plan of a project group. Open that group to see it.',
  },
  team: OPEN_GROUP,
  flow: OPEN_GROUP,
};

const GROUP_GONE = {
  zh: '找不到这个项目组，它可能已被删除。',
  en: 'This group can’t be found. It may have been deleted.',
};
const GONE: Readonly<Record<EntityKind, BilingualText>> = {
  agent: {
    zh: '找不到这个智能体，它可能已被删除。',
    en: 'This agent can’t be found. It may have been deleted.',
  },
  task: {
    zh: '找不到这个任务，它可能已被删除。',
    en: 'This task can’t be found. It may have been deleted.',
  },
  team: GROUP_GONE,
  flow: GROUP_GONE,
};

interface SidePanelRequestSurroundings {
  panels: Pick<SidePanels, 'openTab' | 'openTask' | 'openPreview'>;
  events: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>;
  /**
   * Asked anew at each event, so the listeners needn't be installed again when the route or the
   * space changes.
   */
  getContext(): RequestContext;
  /** The name of an entity that comes without a title. */
  getEntityTitle(kind: EntityKind): string;
  /** Whether there surely is no such entity: models make names up, and what was there may be deleted. */
  isGone(kind: EntityKind, id: string, spaceId: string | null): Promise<boolean>;
  sayGone(text: string): void;
}

/** Shows entities and files beside the page when someone asks for them. */
export function installSidePanelRequests({
  panels,
  events,
  getContext,
  getEntityTitle,
  isGone,
  sayGone,
}: SidePanelRequestSurroundings): () => void {
  async function openEntity(event: Event): Promise<void> {
    const { kind: wanted, id = '', title } = textsOf(event instanceof CustomEvent ? event.detail : null);
    const { routeId, spaceId } = getContext();
    if (id.trim() === '') return;
    if (wanted === 'execution-task') {
      // Listeners for the same event that were added after this one don't hear of it.
      event.stopImmediatePropagation();
      panels.openTask(id);
      return;
    }
    const kind = shownKinds.find((name) => name === wanted);
    if (!kind) return;
    // The work screen shows these itself.
    const isShownByPage = routeId === 'work';
    // Has to come before the first `await`: `dispatchEvent` returns as soon as this function
    // pauses, and preventing the default later has no effect on its answer.
    if (!isShownByPage) event.preventDefault();
    // The route and the space were read before this wait, so a change of screen meanwhile doesn't
    // alter where the entity is looked for.
    if (await isGone(kind, id, spaceId)) {
      sayGone(inLocale(GONE[kind]));
      return;
    }
    // Comes after the check, so the work screen gets the notice of a missing entity but no second
    // view of one that exists.
    if (isShownByPage) return;
    const uri = `tessarin-ref://${kind}/${id}`;
    const shownTitle = title?.trim() || getEntityTitle(kind);
    const content = `# ${shownTitle}\n\n${inLocale(WAYS[kind])}\n\n${id}`;
    const common = { title: shownTitle, ...(spaceId && { spaceId }) };
    // The preview gets the same text under other names, with the `uri` as its path.
    if (!panels.openTab({ ...common, uri, content, mime: 'text/markdown' })) {
      panels.openPreview({ ...common, path: uri, text: content, language: 'markdown' });
    }
  }

  function openPreview(event: Event): void {
    // Without a record as its detail the event stays untaken, and other listeners may still answer
    // it.
    if (!(event instanceof CustomEvent) || !isRecord(event.detail)) return;
    event.preventDefault();
    const request = textsOf(event.detail);
    const target = previewTarget(request, getContext());
    if (panels.openTab(target)) return;
    // The second try names the text renderer outright. It needs a text in the request, though an
    // empty one will do.
    if (request.text !== undefined && panels.openTab({ ...target, rendererId: TEXT_RENDERER_ID })) return;
    // Passes on the detail as it came, with the members that `textsOf` drops because they aren't
    // strings.
    panels.openPreview(event.detail);
  }

  events.addEventListener(OPEN_ENTITY_EVENT, openEntity);
  events.addEventListener(OPEN_PREVIEW_EVENT, openPreview);
  return () => {
    events.removeEventListener(OPEN_ENTITY_EVENT, openEntity);
    events.removeEventListener(OPEN_PREVIEW_EVENT, openPreview);
  };
}
