import { providerBridge } from '../../../shared/api/bridge/provider.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { requestTexts } from '../../common/texts/request_texts';
import { trimmedText } from '../dto/request_checks';
import { BoundedRequests } from './bounded_requests';
import type { IpcGate } from './gate';

const reasons = ['message', 'errorMessage'];
const texts = () => requestTexts().panel;

const panelPath = (requests: BoundedRequests, driverId: string, verb: string) =>
  `/api/v1/providers/drivers/${requests.pathOf(driverId)}/${verb}`;

/** The configuration panel that an extension brings for its own kind of provider. */
export function registerProviderPanelIpc(gate: IpcGate): void {
  const panels = new BoundedRequests({
    code: 'PROVIDER_PANEL_UNAVAILABLE',
    texts,
    reasons,
  });
  const actions = new BoundedRequests({
    code: 'PROVIDER_PANEL_ACTION_FAILED',
    texts: () => ({ ...texts(), unreachable: texts().actionUnreachable }),
    reasons,
  });

  gate.handle(providerBridge.loadProviderPanel, async (binding, input) => {
    const { driverId, providerInstanceId } = panels.requireTexts(input, 'driverId', 'providerInstanceId');
    const entry = trimmedText(input, 'entry');
    const path = `${panelPath(panels, driverId, 'panel-asset')}${queryOf({ providerInstanceId, entry })}`;
    const { text, contentType } = await panels.ask(binding, { path });
    if (text.trim() === '') throw panels.failure(texts().empty);
    return { entry, contentType, html: text };
  });
  gate.handle(providerBridge.invokeProviderPanelAction, async (binding, input) => {
    const { driverId, ...target } = actions.requireTexts(input, 'driverId', 'providerInstanceId', 'action');
    const body = { ...target, payload: recordOf(input).payload ?? null };
    const path = panelPath(actions, driverId, 'panel-action');
    const { text } = await actions.ask(binding, { method: 'POST', path, body });
    if (text.trim() === '') return null;
    try {
      return JSON.parse(text);
    } catch {
      throw actions.failure(texts().unreadable);
    }
  });
}
