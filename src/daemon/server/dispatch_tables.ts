import { approvalMethods } from '../approvals/approval_methods';
import { attachmentMethods, attachmentRoutes } from '../attachments/attachment_calls';
import { browserMethods, browserRoutes } from '../browser/browser_calls';
import { capabilityMethods } from '../capabilities/capability_methods';
import { chatMethods, chatStreams } from '../chat/chat_methods';
import { modelMethods } from '../models/model_methods';
import { projectMethods, projectRoutes } from '../projects/project_calls';
import { queueMethods } from '../queue/queue_methods';
import { compactionRoutes } from '../sessions/compaction_routes';
import { sessionMethods } from '../sessions/session_methods';
import { settingsMethods } from '../settings/settings_methods';
import { spaceRoutes } from '../spaces/space_routes';
import { toolRoutes } from '../tools/tool_routes';
import { usageMethods } from '../usage/usage_methods';
import { vaultRoutes } from '../vault/vault_routes';
import { daemonMethods, daemonStreams } from './daemon_methods';

/** Every call of the host service. An area adds its table here. */
export const rpcMethods = new Map(
  Object.entries({
    ...daemonMethods,
    ...approvalMethods,
    ...attachmentMethods,
    ...browserMethods,
    ...capabilityMethods,
    ...chatMethods,
    ...modelMethods,
    ...projectMethods,
    ...queueMethods,
    ...sessionMethods,
    ...settingsMethods,
    ...usageMethods,
  }),
);

/** The calls that a stream answers. */
export const rpcStreams = new Map(Object.entries({ ...daemonStreams, ...chatStreams }));

/** Every other HTTP endpoint, by method and path. */
export const httpRoutes = new Map(
  Object.entries({
    ...attachmentRoutes,
    ...browserRoutes,
    ...compactionRoutes,
    ...projectRoutes,
    ...spaceRoutes,
    ...toolRoutes,
    ...vaultRoutes,
  }),
);
