import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { textOrNull } from '../../../shared/api/json_value';
import { requestTexts } from '../../common/texts/request_texts';
import { BoundedRequests } from './bounded_requests';
import type { IpcGate } from './gate';

const reasons = ['message', 'errorMessage', 'error'];
const texts = () => requestTexts().renderer;

/** Keeps the slashes between the segments. */
const encodeAssetPathSegments = (path: string) => path.split('/').map(encodeURIComponent).join('/');

const isStep = (segment: string) => segment === '.' || segment === '..';

/** The address of a renderer's part; a segment that leads elsewhere is refused. */
function rendererPath(
  requests: BoundedRequests,
  { pluginId, rendererId }: { pluginId: string; rendererId: string },
  part: string,
): string {
  if ([pluginId, rendererId, ...part.split('/')].some(isStep)) {
    throw requests.failure('The path must not contain "." or ".." segments.');
  }
  const ids = [pluginId, 'renderers', rendererId].map(encodeURIComponent).join('/');
  return `/api/v1/plugins/${ids}/${encodeAssetPathSegments(part)}`;
}

function readToolResult(value: unknown) {
  const { success, output, errorMessage } = recordOf(value);
  return {
    success: Boolean(success),
    output: output ?? null,
    ...((errorMessage ?? null) !== null && {
      errorMessage: textOrNull(errorMessage) ?? String(errorMessage),
    }),
  };
}

/** The views that extensions bring, and the tools that these views may run. */
export function registerPluginRendererIpc(gate: IpcGate): void {
  const assets = new BoundedRequests({
    code: 'PLUGIN_RENDERER_UNAVAILABLE',
    texts,
    reasons,
  });
  const tools = new BoundedRequests({
    code: 'PLUGIN_RENDERER_INVOKE_FAILED',
    texts: () => ({ ...texts(), unreachable: texts().toolUnreachable }),
    reasons,
  });

  gate.handle(extensionBridge.loadPluginRendererAsset, async (binding, input) => {
    const { entry, ...renderer } = assets.requireTexts(input, 'pluginId', 'rendererId', 'entry');
    const path = `${rendererPath(assets, renderer, `assets/${entry}`)}?inline=1`;
    const { text, contentType } = await assets.ask(binding, { path });
    if (text.trim() === '') throw assets.failure(texts().empty);
    return { html: text, mime: contentType, ...renderer };
  });
  gate.handle(extensionBridge.invokePluginRendererTool, async (binding, input) => {
    const { toolName, ...renderer } = tools.requireTexts(input, 'pluginId', 'rendererId', 'toolName');
    const { arguments: toolArguments, context } = recordOf(input);
    const { text } = await tools.ask(binding, {
      method: 'POST',
      path: rendererPath(tools, renderer, 'invoke'),
      body: { toolName, arguments: toolArguments ?? {}, context: context ?? {} },
    });
    if (text.trim() === '') {
      return { success: false, output: null, errorMessage: 'Empty response from daemon' };
    }
    let answer: unknown = null;
    try {
      answer = JSON.parse(text);
    } catch {
      // Told below, like an answer without a value.
    }
    if (answer === null) throw tools.failure(texts().unreadable);
    return readToolResult(answer);
  });
}
