/*
 * Turns each request that an extension's page sends into one action of the application and one
 * reply. `answerRenderer` checks the message, looks its method up in a map and hands the handler
 * the payload with a fresh view of the renderer. Handlers refuse by throwing, and the text of the
 * error becomes the reply. What the page names itself is weighed against the view: tools against
 * the renderer's list, while scopes come from the target on show.
 */
import type { RendererPlacement } from '../../../shared/api/capability_records';
import { messageOf } from '../../../shared/api/failure';
import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText, textOrUndefined, trimmed } from '../../../shared/api/json_value';
import type { RendererTarget } from '../../../shared/api/window_records';
import type { invokePluginRendererTool, openPluginRendererWindow } from '../../data/window_operations';
import { type CatalogRenderer, rendererPluginId } from '../../stores/renderer_catalog';
import type { PageWishes } from './page_wishes';
import type { PluginMessage } from './plugin_message_sinks';
import { type RendererView, readTarget } from './renderer_protocol';
import type { ReadRendererResource } from './renderer_resource';

/**
 * An unknown placement from a page finds no match here and becomes undefined, which counts as the
 * drawer: 'ceiling' opens a tab.
 */
const PLACEMENTS: readonly RendererPlacement[] = ['drawer-tab', 'sidebar', 'message-block', 'window'];
/**
 * Copied into a message from the renderer's target; the page's own values for these names are
 * ignored.
 */
const SCOPES = ['scopeId', 'teamId', 'projectId', 'sessionId'] as const;
const LEAST_HEIGHT = 48;

export interface RendererClient {
  invokeTool: typeof invokePluginRendererTool;
  /** Called with what a tool has answered, before the renderer gets it. */
  announceToolUpdate(output: unknown): void;
  readResource: ReadRendererResource;
  openWindow: typeof openPluginRendererWindow;
  openTab(target: RendererTarget, options: { placement?: RendererPlacement; conversation?: string }): unknown;
  /** Whether the target would show as a page that reaches the network. */
  isWebPage(target: RendererTarget, placement: RendererPlacement): boolean;
}

interface RendererSurroundings {
  client: RendererClient;
  /** Asked for with each request: target and permissions may have changed meanwhile. */
  getView(): RendererView;
  sendMessage(message: PluginMessage): Promise<unknown>;
  /** Asks the user: by its address or its scripts, a page could carry out what the renderer has read. */
  mayOpenPage(target: RendererTarget): Promise<boolean>;
  wishes: PageWishes;
  /** Whether it goes on in a closed drawer, which must not open by itself. */
  isPutAway(): boolean;
  changeTitle(title: string): void;
  changeHeight(height: number): void;
}

export const isInlinePlacement = (placement: RendererPlacement): boolean =>
  placement === 'sidebar' || placement === 'message-block';

function requirePermission({ id, permissions }: CatalogRenderer, permission: string): void {
  if (permissions.includes(permission)) return;
  throw new Error(`[PERMISSION_DENIED] renderer '${id}' lacks '${permission}' permission`);
}

type Request = (payload: JsonRecord, view: RendererView) => unknown;

/** Everything that the page of an extension can ask of the application. */
export function createRendererRequests(surroundings: RendererSurroundings) {
  const { client, getView, sendMessage, mayOpenPage, wishes, isPutAway, changeTitle, changeHeight } =
    surroundings;

  const requests = new Map<unknown, Request>([
    [
      'tool.invoke',
      async (payload, { renderer, target }) => {
        const toolName = trimmed(payload.toolName);
        if (toolName === '' || !renderer.allowedTools.includes(toolName)) {
          throw new Error(
            `[PERMISSION_DENIED] tool '${toolName}' is not allowlisted for renderer '${renderer.id}'`,
          );
        }
        const { spaceId, sessionId } = target;
        // `||` also passes over empty strings: a target with only `projectId` 'p1' gives `teamId`
        // 'p1'.
        const answer = await client.invokeTool({
          pluginId: rendererPluginId(renderer),
          rendererId: renderer.id,
          toolName,
          arguments: recordOf(payload.arguments),
          context: { spaceId, teamId: target.teamId || target.projectId || target.scopeId, sessionId },
        });
        // Reached for a tool that reports failure too, since `success: false` is an answer; only a
        // rejected call skips this and becomes an error reply.
        client.announceToolUpdate(answer.output);
        return answer;
      },
    ],
    [
      'host.readResource',
      ({ uri, path, as }, { renderer, target }) => {
        // This handler isn't async, so the refusal is thrown at once; `answerRenderer` calls it
        // inside its `try` and catches that as well.
        requirePermission(renderer, 'host.readResource');
        return client.readResource(target, {
          uri: textOrUndefined(uri),
          path: textOrUndefined(path),
          as: as === 'bytes' || as === 'dataUrl' ? as : 'text',
        });
      },
    ],
    [
      'host.sendMessage',
      async (payload, { renderer, target, conversation }) => {
        requirePermission(renderer, 'host.sendMessage');
        const text = trimmed(payload.text);
        if (text === '') throw new Error('[INVALID_ARGUMENT] message text is required');
        const message: PluginMessage = { text, ...(conversation !== undefined && { conversation }) };
        for (const name of SCOPES) if (target[name] !== undefined) message[name] = target[name];
        if (isRecord(payload.metadata)) message.metadata = payload.metadata;
        await sendMessage(message);
        return { ok: true };
      },
    ],
    [
      'host.openRenderer',
      async (payload, { renderer, target: shown, placement: ownPlacement, conversation }) => {
        requirePermission(renderer, 'host.openRenderer');
        if (!isRecord(payload.target)) throw new Error('[INVALID_ARGUMENT] target object is required');
        // By opening the page the user has said whose files it sees, whatever it names itself.
        const { spaceId, teamId, projectId, scopeId, sessionId } = shown;
        // The shown target's scopes come last and overwrite those in the payload, even with
        // undefined: with `projectId` 't2' asked for and none on show, `readTarget` finds no text
        // and drops it.
        const target = readTarget({ ...payload.target, spaceId, teamId, projectId, scopeId, sessionId });
        // Beside a renderer in a window of its own there is no drawer.
        const placement =
          ownPlacement === 'window' ? 'window' : PLACEMENTS.find((known) => known === payload.placement);
        // Comes before the wishes are consulted and the user is asked, so a page out of sight
        // causes no question.
        if (isPutAway()) throw new Error('[PERMISSION_DENIED] the page is out of sight');
        if (!(await wishes.open()))
          throw new Error('[PERMISSION_DENIED] the user has done nothing in the page since its last wish');
        const isWebPage = client.isWebPage(target, placement ?? 'drawer-tab');
        if (isWebPage && !(await wishes.ask(() => mayOpenPage(target))))
          throw new Error('[PERMISSION_DENIED] the user has not opened the page');
        if (placement === 'window') {
          await client.openWindow({ rendererId: target.rendererId, title: target.title, target });
        } else {
          // The opener's conversation goes along, so that the new tab belongs to it and not to the
          // one that happens to be on show. The page isn't told whether a tab was made.
          client.openTab(target, { placement, conversation });
        }
        return { ok: true };
      },
    ],
    [
      'host.setTitle',
      ({ title }) => {
        if (isNonBlankText(title)) changeTitle(title.trim());
        return { ok: true };
      },
    ],
    [
      'host.resize',
      ({ height }, { placement }) => {
        // NaN fails `height > 0`, and the upper bound excludes Infinity. A reply without `height`
        // tells the page that nothing was applied, as in the drawer or a window.
        if (!isInlinePlacement(placement) || typeof height !== 'number' || !(height > 0 && height < Infinity))
          return { ok: true };
        const greatest = placement === 'sidebar' ? 720 : 640;
        // Rounds up first so that no fraction is cut off, then clamps: 100.2 gives 101, 10 gives
        // 48, and 5000 gives 720 in the sidebar.
        const applied = Math.min(greatest, Math.max(LEAST_HEIGHT, Math.ceil(height)));
        changeHeight(applied);
        return { ok: true, height: applied };
      },
    ],
  ]);

  /** The answer to a message of the renderer; nothing for what is no request. */
  return async function answerRenderer(message: unknown): Promise<JsonRecord | null> {
    if (!isRecord(message)) return null;
    const { id, payload } = message;
    // Without an id the page could not match a reply, so nothing is sent; 0 and the empty string
    // count as ids.
    if (typeof id !== 'string' && typeof id !== 'number') return null;
    const method = typeof message.method === 'string' ? message.method : '';
    try {
      // A map, unlike a plain object, has no inherited names, so 'constructor' finds nothing.
      const request = requests.get(method);
      if (!request) throw new Error(`[METHOD_NOT_ALLOWED] unsupported host RPC method '${method}'`);
      // The view is taken once per request and stays the same through the handler's awaits. A
      // result of undefined is sent as null, so `result` is present in each successful reply.
      return { id, result: (await request(recordOf(payload), getView())) ?? null };
    } catch (error) {
      return { id, error: messageOf(error) };
    }
  };
}

export type AnswerRenderer = ReturnType<typeof createRendererRequests>;
