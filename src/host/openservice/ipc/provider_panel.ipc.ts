import { providerBridge } from '../../../shared/api/bridge/provider.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { trimmedText } from '../dto/request_checks';
import { BoundedRequests } from './bounded_requests';
import type { IpcGate } from './gate';

const texts = { tooLarge: '面板响应体积超出上限。', reasons: ['message', 'errorMessage'] };

const panelPath = (driverId: string, verb: string) =>
  `/api/v1/providers/drivers/${encodeURIComponent(driverId)}/${verb}`;

/** The configuration panel that an extension brings for its own kind of provider. */
export function registerProviderPanelIpc(gate: IpcGate): void {
  const panels = new BoundedRequests({
    ...texts,
    code: 'PROVIDER_PANEL_UNAVAILABLE',
    unreachable: '无法连接守护进程，插件面板暂不可用。',
  });
  const actions = new BoundedRequests({
    ...texts,
    code: 'PROVIDER_PANEL_ACTION_FAILED',
    unreachable: '无法连接守护进程，动作未执行。',
  });

  gate.handle(providerBridge.loadProviderPanel, async (binding, input) => {
    const { driverId, providerInstanceId } = panels.requireTexts(input, 'driverId', 'providerInstanceId');
    const entry = trimmedText(input, 'entry');
    const path = `${panelPath(driverId, 'panel-asset')}${queryOf({ providerInstanceId, entry })}`;
    const { text, contentType } = await panels.ask(binding, { path });
    if (text.trim() === '') throw panels.failure('面板内容为空。');
    return { entry, contentType, html: text };
  });
  gate.handle(providerBridge.invokeProviderPanelAction, async (binding, input) => {
    const { driverId, ...target } = actions.requireTexts(input, 'driverId', 'providerInstanceId', 'action');
    const body = { ...target, payload: recordOf(input).payload ?? null };
    const path = panelPath(driverId, 'panel-action');
    const { text } = await actions.ask(binding, { method: 'POST', path, body });
    if (text.trim() === '') return null;
    try {
      return JSON.parse(text);
    } catch {
      throw actions.failure('响应格式无效。');
    }
  });
}
