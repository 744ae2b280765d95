import { chatStreams } from '../chat/chat_methods';
import { sessionMethods } from '../sessions/session_methods';
import { spaceRoutes } from '../spaces/space_routes';
import { daemonMethods, daemonStreams } from './daemon_methods';

/** Every call that the daemon answers. An area adds its table here. */
export const rpcMethods = new Map(Object.entries({ ...daemonMethods, ...sessionMethods }));

export const rpcStreams = new Map(Object.entries({ ...daemonStreams, ...chatStreams }));

export const httpRoutes = new Map(Object.entries({ ...spaceRoutes }));
