import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { feedbackRefusalText } from '../dto/daemon_refusal.dto';
import { feedbackLimit, feedbackResolution } from '../dto/feedback.dto';
import type { FeatureRequests } from './feature_requests';
import { askLogged, type LoggedRequest } from './request_json';

const LOGGED_LENGTH = 300;

function ask(binding: WindowBinding, failure: string, request: Omit<LoggedRequest, 'scope'>) {
  return askLogged(binding, { scope: 'feedback', ...request }, (refusal) => ({
    logged: refusal.text.slice(0, LOGGED_LENGTH),
    thrown: feedbackRefusalText(refusal, failure),
  }));
}

/** Agents' reports on their tools. */
export function registerFeedbackIpc({ gate, rpc }: FeatureRequests): void {
  gate.handle(extensionBridge.listFeedback, async (binding, input) => {
    await rpc.requireHub(binding);
    const path = `/api/v1/feedback/list${queryOf({ limit: feedbackLimit(input) })}`;
    return ask(binding, 'Failed to list feedback', { label: 'ListFeedback', path });
  });
  gate.handle(extensionBridge.resolveFeedback, async (binding, input) => {
    await rpc.requireHub(binding);
    return ask(binding, 'Failed to resolve feedback', {
      label: 'ResolveFeedback',
      method: 'POST',
      path: '/api/v1/feedback/resolve',
      body: feedbackResolution(input),
    });
  });
}
