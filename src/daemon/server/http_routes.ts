/*
 * Joins the route tables of the areas into one map from method and path to handler, and finds the
 * handler for a request in it. Handlers that take plain fields are wrapped, so that the map holds
 * a single kind of function. Names with a colon are also turned into expressions once, when the
 * module loads. findRoute tries the exact name first and those expressions after it, in the order
 * of the map, where the first match wins.
 */
import { agentRoutes } from '../agents/agent_routes';
import { attachmentRoutes } from '../attachments/attachment_calls';
import { browserRoutes } from '../browser/browser_calls';
import { companionRoutes } from '../companion/companion_calls';
import { extensionFileRoutes, extensionRoutes } from '../extensions/extension_routes';
import { skillRoutes } from '../extensions/skill_calls';
import { toolRoutes } from '../extensions/tool_routes';
import { feedbackRoutes } from '../feedback/feedback_routes';
import { compactionRoutes } from '../model_answers/compaction_routes';
import { projectRoutes } from '../projects/project_calls';
import { providerRoutes } from '../providers/provider_methods';
import { sessionRoutes } from '../sessions/session_routes';
import { spaceRoutes } from '../spaces/space_routes';
import { artifactRoutes } from '../tasks/artifact_routes';
import { taskRoutes } from '../tasks/task_routes';
import { cutloomRoutes } from '../teams/cutloom_routes';
import { teamContentRoutes, teamUploadRoutes } from '../teams/team_content_routes';
import { teamJobRoutes } from '../teams/team_job_routes';
import { teamRoutes } from '../teams/team_routes';
import { triggerRoutes } from '../triggers/trigger_calls';
import { vaultRoutes } from '../vault/vault_routes';
import type { HttpRoute, RecordRouteTable, RouteTable } from '../wire/method_table';
import type { Daemon } from './daemon';

/** Every HTTP endpoint beside the host service. An area adds its table to one of the two. */
const routes: RouteTable<Daemon> = {
  ...artifactRoutes,
  ...attachmentRoutes,
  ...browserRoutes,
  ...compactionRoutes,
  ...cutloomRoutes,
  ...extensionFileRoutes,
  ...projectRoutes,
  ...sessionRoutes,
  ...teamUploadRoutes,
  ...vaultRoutes,
};

const recordRoutes: RecordRouteTable<Daemon> = {
  ...agentRoutes,
  ...companionRoutes,
  ...extensionRoutes,
  ...feedbackRoutes,
  ...providerRoutes,
  ...skillRoutes,
  ...spaceRoutes,
  ...taskRoutes,
  ...teamContentRoutes,
  ...teamJobRoutes,
  ...teamRoutes,
  ...toolRoutes,
  ...triggerRoutes,
};

const httpRoutes = new Map<string, HttpRoute<Daemon>>(Object.entries(routes));
// The wrapper lays the parameters over the JSON body: with id 'a' in the body and 'b' in the path,
// the method gets 'b'. A name that stands in both tables ends up with this wrapper, as set
// replaces the earlier entry.
for (const [name, method] of Object.entries(recordRoutes)) {
  httpRoutes.set(name, async (daemon, call) =>
    // The address decides what a request is about, also when its content comes from outside.
    method(daemon, { ...(await call.json()), ...call.parameters }),
  );
}

/** A name as an expression with a group for each named place. */
function patternOf(name: string): RegExp {
  // In 'GET /files/:id/:rest*', id takes one whole segment, and rest takes one character or more,
  // slashes among them. 'GET ' is merely the first segment and stays as it is.
  const segments = name.split('/').map((segment) => {
    const [, place, star] = /^:(\w+)(\*?)$/.exec(segment) ?? [];
    return place ? `(?<${place}>${star ? '.+' : '[^/]+'})` : segment;
  });
  return new RegExp(`^${segments.join('/')}$`);
}

/**
 * Has to come after the loop above, or record routes with named places would be left out.
 */
const patterns = [...httpRoutes]
  .filter(([name]) => name.includes(':'))
  .map(([name, route]) => ({ route, pattern: patternOf(name) }));

/** The endpoint of a method and path, with what stands in the named places of the path. */
export function findRoute(
  name: string,
): { route: HttpRoute<Daemon>; places: Record<string, string> } | undefined {
  const route = httpRoutes.get(name);
  if (route) return { route, places: {} };
  for (const { route: candidate, pattern } of patterns) {
    const places = pattern.exec(name)?.groups;
    if (!places) continue;
    // Decoded only after the match, so that an escaped slash doesn't split a segment: a%2Fb fills
    // one place and reaches the handler as a/b.
    const decoded = Object.entries(places).map(([place, text]) => [place, decodeURIComponent(text)]);
    return { route: candidate, places: Object.fromEntries(decoded) };
  }
  return undefined;
}
