import { approvalMethods } from '../approvals/approval_methods';
import { attachmentMethods } from '../attachments/attachment_calls';
import { browserMethods } from '../browser/browser_calls';
import { capabilityMethods } from '../capabilities/capability_methods';
import { chatMethods, chatStreams } from '../chat/chat_methods';
import { identityMethods } from '../companion/companion_calls';
import { extensionMethods } from '../extensions/extension_routes';
import { skillMethods } from '../extensions/skill_calls';
import { contextMethods } from '../model_answers/context_methods';
import { modelMethods } from '../models/model_methods';
import { projectMethods } from '../projects/project_calls';
import { providerMethods } from '../providers/provider_methods';
import { queueMethods } from '../queue/queue_methods';
import { sessionMethods } from '../sessions/session_methods';
import { settingsMethods } from '../settings/settings_methods';
import { triggerMethods } from '../triggers/trigger_calls';
import { usageMethods } from '../usage/usage_methods';
import type { RpcMethod, StreamMethod } from '../wire/method_table';
import type { Daemon } from './daemon';
import { daemonMethods, daemonStreams } from './daemon_methods';

/** Every call of the host service. An area adds its table here. */
export const rpcMethods = new Map<string, RpcMethod<Daemon>>(
  Object.entries({
    ...daemonMethods,
    ...approvalMethods,
    ...attachmentMethods,
    ...browserMethods,
    ...capabilityMethods,
    ...chatMethods,
    ...extensionMethods,
    ...identityMethods,
    ...contextMethods,
    ...modelMethods,
    ...projectMethods,
    ...providerMethods,
    ...queueMethods,
    ...sessionMethods,
    ...settingsMethods,
    ...skillMethods,
    ...triggerMethods,
    ...usageMethods,
  }),
);

/** The calls that a stream answers. */
export const rpcStreams = new Map<string, StreamMethod<Daemon>>(
  Object.entries({ ...daemonStreams, ...chatStreams }),
);
