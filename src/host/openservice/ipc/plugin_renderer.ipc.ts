import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { textOrNull } from '../../../shared/api/json_value';
import { requestTexts } from '../../common/texts/request_texts';
import { BoundedRequests } from './bounded_requests';
import type { IpcGate } from './gate';

const reasons = ['message', 'errorMessage', 'error'];
const texts = () => requestTexts().renderer;

const rendererPath = (
  requests: BoundedRequests,
  { pluginId, rendererId }: { pluginId: string; rendererId: string },
  part: string,
) => `/api/v1/plugins/${requests.pathOf(pluginId, 'renderers', rendererId, ...part.split('/'))}`;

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
