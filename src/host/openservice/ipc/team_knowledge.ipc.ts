/*
 * Serves the knowledge documents of a team over the shared `TeamRequests`. Bodies and references
 * are built by helpers that check the input first, so a refusal happens before a request is made.
 * Most changes hand back just the document, while the reads fill missing lists with empty ones.
 */
import { teamBridge } from '../../../shared/api/bridge/team.bridge';
import { listOf, recordOf } from '../../../shared/api/json_record';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { requiredId, trimmedText } from '../dto/request_checks';
import { distillBody, documentReference, rollbackBody, statusBody } from '../dto/team_knowledge.dto';
import type { TeamRequests } from './team_requests';

const ROUTE = '/api/v1/teams/knowledge';
/**
 * These are both the input fields read and the query parameters sent, so a new filter needs only
 * its name here.
 */
const FILTERS = ['kind', 'status', 'loadMode', 'q'];

export function registerTeamKnowledgeIpc(team: TeamRequests): void {
  team.gate.handle(teamBridge.listTeamKnowledge, async (binding, input) => {
    // A blank filter becomes empty text, which the query leaves out: kind ' ' with q ' a b ' sends
    // only 'q=a%20b' beside the team id.
    const filters = FILTERS.map((name) => [name, trimmedText(input, name)]);
    const query = queryOf({ teamId: requiredId(input, 'teamId'), ...Object.fromEntries(filters) });
    const { docs, distillRuns } = recordOf(await team.get(binding, `${ROUTE}${query}`));
    return { docs: listOf(docs), distillRuns: listOf(distillRuns) };
  });
  team.gate.handle(teamBridge.getTeamKnowledgeDoc, async (binding, input) => {
    const answer = recordOf(
      await team.get(binding, `${ROUTE}/get${queryOf({ ...documentReference(input) })}`),
    );
    return { doc: answer.doc, versions: listOf(answer.versions) };
  });
  // The checked team id comes after the spread, so it replaces the untrimmed one from the input.
  team.gate.handle(teamBridge.createTeamKnowledgeDoc, (binding, input) =>
    team.post(binding, `${ROUTE}/create`, { ...recordOf(input), teamId: requiredId(input, 'teamId') }, 'doc'),
  );
  // As with creation, the order matters: the trimmed team and document ids must override those in
  // the input.
  team.gate.handle(teamBridge.updateTeamKnowledgeDoc, (binding, input) =>
    team.post(binding, `${ROUTE}/update`, { ...recordOf(input), ...documentReference(input) }, 'doc'),
  );
  // The body is built from chosen fields, so extra ones are dropped, while a null reason is kept.
  team.gate.handle(teamBridge.rollbackTeamKnowledgeDoc, (binding, input) =>
    team.post(binding, `${ROUTE}/rollback`, rollbackBody(input), 'doc'),
  );
  team.gate.handle(teamBridge.setTeamKnowledgeDocStatus, (binding, input) =>
    team.post(binding, `${ROUTE}/status`, statusBody(input), 'doc'),
  );
  team.gate.handle(teamBridge.deleteTeamKnowledgeDoc, (binding, input) =>
    team.post(binding, `${ROUTE}/delete`, documentReference(input)),
  );
  team.gate.handle(teamBridge.distillTeamKnowledge, (binding, input) =>
    team.post(binding, `${ROUTE}/distill`, distillBody(input)),
  );
}
