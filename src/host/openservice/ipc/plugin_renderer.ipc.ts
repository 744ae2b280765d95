import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { textOrNull } from '../../../shared/api/json_value';
import { BoundedRequests } from './bounded_requests';
import type { IpcGate } from './gate';

const texts = { tooLarge: '渲染器响应体积超出上限。', reasons: ['message', 'errorMessage', 'error'] };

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
    ...texts,
    code: 'PLUGIN_RENDERER_UNAVAILABLE',
    unreachable: '无法连接守护进程，插件渲染器暂不可用。',
  });
  const tools = new BoundedRequests({
    ...texts,
    code: 'PLUGIN_RENDERER_INVOKE_FAILED',
    unreachable: '无法连接守护进程，工具未执行。',
  });

  gate.handle(extensionBridge.loadPluginRendererAsset, async (binding, input) => {
    const { entry, ...renderer } = assets.requireTexts(input, 'pluginId', 'rendererId', 'entry');
    const path = `${rendererPath(assets, renderer, `assets/${entry}`)}?inline=1`;
    const { text, contentType } = await assets.ask(binding, { path });
    if (text.trim() === '') throw assets.failure('渲染器入口内容为空。');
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
    if (answer === null) throw tools.failure('守护进程响应格式无效。');
    return readToolResult(answer);
  });
}
