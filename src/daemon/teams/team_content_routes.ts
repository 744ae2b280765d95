/*
 * Requests about a group's files and its knowledge documents are turned into calls of TeamFiles
 * and KnowledgeStore. The handlers find their group through teamOf, and those for a single
 * document then look it up under that group's id. Handlers that change a document pass their
 * answer through announced, so that clients hear of it; those for files send no event from here.
 * Uploads have a table of their own, as their handler reads a form from the call instead of
 * getting a finished record.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { foldText } from '../../shared/folded_text';
import { notFound } from '../common/refusal';
import {
  oneOf,
  optionalNumber,
  optionalText,
  requiredName,
  requiredText,
  textList,
} from '../common/request_fields';
import type { ProjectEvents } from '../projects/project_events';
import type { RecordRouteTable, RouteTable } from '../wire/method_table';
import { readForm } from '../wire/read_form';
import type { KnowledgeStore, KnowledgeText } from './knowledge_store';
import { TeamFiles } from './team_files';
import { teamOf } from './team_routes';
import type { TeamStore } from './team_store';

interface Parts {
  teams: TeamStore;
  knowledge: KnowledgeStore;
  projectEvents: ProjectEvents;
}

const KINDS = ['sop', 'charter', 'reference'];
/**
 * A member gets the text of 'always' documents at once, as far as documentsFor has room for them;
 * the others are only listed for it.
 */
const LOAD_MODES = ['on_demand', 'always'];

const filesOf = (daemon: Parts, request: JsonRecord) => new TeamFiles(teamOf(daemon, request));
const documentOf = (daemon: Parts, request: JsonRecord) =>
  daemon.knowledge.require(teamOf(daemon, request).id, requiredText(request, 'docId'));

/**
 * Serves both creating and updating, so an update has to hand in a complete set of fields, not
 * just the changed ones.
 */
function readText(request: JsonRecord): KnowledgeText {
  return {
    kind: oneOf(request, 'kind', KINDS),
    loadMode: oneOf(request, 'loadMode', LOAD_MODES),
    title: requiredName(request, 'title'),
    triggerSummary: optionalText(request, 'triggerSummary') ?? '',
    contentMd: requiredText(request, 'contentMd'),
    roleScope: optionalText(request, 'roleScope'),
    tags: textList(request, 'tags'),
  };
}

/** Tells the clients that the group's documents have changed. */
function announced<Answer>(daemon: Parts, request: JsonRecord, answer: Answer): Answer {
  // Callers have finished the change by the time this runs, as it is made before or while the
  // arguments are evaluated. A change that throws is therefore not announced.
  daemon.projectEvents.addOfTeam(teamOf(daemon, request), 'team.knowledge.updated');
  return answer;
}

export const teamContentRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/teams/files': (daemon, request) =>
    filesOf(daemon, request).list(
      optionalText(request, 'subpath') ?? '',
      optionalText(request, 'query') ?? '',
    ),

  'POST /api/v1/teams/files/mkdir': async (daemon, request) => ({
    entry: await filesOf(daemon, request).makeFolder(requiredText(request, 'path')),
  }),

  'POST /api/v1/teams/files/rename': async (daemon, request) => ({
    entry: await filesOf(daemon, request).rename(
      requiredText(request, 'fromPath'),
      requiredText(request, 'newName'),
    ),
  }),

  async 'POST /api/v1/teams/files/delete'(daemon, request) {
    // Awaited so that a failed removal rejects the request instead of being answered with ok.
    await filesOf(daemon, request).remove(requiredText(request, 'path'));
    return { ok: true };
  },

  'GET /api/v1/teams/knowledge'(daemon, request) {
    // Without q this is empty, and as every text includes the empty one, the filters alone decide.
    const wanted = foldText(optionalText(request, 'q') ?? '');
    // Only the filters that were given remain, and a document must meet all of them: kind 'sop'
    // with status 'active' leaves out an archived sop. An unknown value isn't refused, it just
    // matches nothing.
    const filters = (['kind', 'status', 'loadMode'] as const)
      .map((name) => ({ name, value: optionalText(request, name) }))
      .filter(({ value }) => value !== null);
    const docs = daemon.knowledge.list(teamOf(daemon, request).id).filter((document) => {
      // The content isn't searched. The line breaks separate the fields: joined directly, a title
      // ending in 'Press' and a summary starting with 'News' would match 'sN'.
      const words = [document.title, document.triggerSummary, ...(document.tags ?? [])].join('\n');
      return foldText(words).includes(wanted) && filters.every(({ name, value }) => document[name] === value);
    });
    return { docs, distillRuns: [] };
  },

  'GET /api/v1/teams/knowledge/get'(daemon, request) {
    // The versions are taken out of the document, so they are sent once, beside it.
    const { versions, ...doc } = documentOf(daemon, request);
    return { doc, versions };
  },

  'POST /api/v1/teams/knowledge/create'(daemon, request) {
    const summary = optionalText(request, 'changeSummary') ?? '';
    const doc = daemon.knowledge.create(teamOf(daemon, request).id, readText(request), summary);
    return announced(daemon, request, { doc });
  },

  /** Members that are left out keep their value. */
  'POST /api/v1/teams/knowledge/update'(daemon, request) {
    const document = documentOf(daemon, request);
    // The request is spread last, so it wins: a stored title 'Style' stays when only loadMode is
    // sent. A null that is sent replaces the stored value too, and the merged fields all pass
    // through readText again.
    const doc = daemon.knowledge.update(document, readText({ ...document, ...request }), {
      changeSummary: optionalText(request, 'changeSummary') ?? '',
      expectedVersion: optionalNumber(request, 'expectedVersion'),
    });
    return announced(daemon, request, { doc });
  },

  'POST /api/v1/teams/knowledge/rollback'(daemon, request) {
    const target = optionalNumber(request, 'targetVersion') ?? 0;
    const reason = optionalText(request, 'reason') ?? '';
    const doc = daemon.knowledge.rollBack(documentOf(daemon, request), target, reason);
    return announced(daemon, request, { doc });
  },

  'POST /api/v1/teams/knowledge/status'(daemon, request) {
    // Archiving also takes a document away from the members, since documentsFor passes on only
    // active ones.
    const status = oneOf(request, 'status', ['active', 'archived']);
    return announced(daemon, request, {
      doc: daemon.knowledge.setStatus(documentOf(daemon, request), status),
    });
  },

  'POST /api/v1/teams/knowledge/delete'(daemon, request) {
    // Looked up before the removal, because the answer still needs its docId afterwards.
    const document = documentOf(daemon, request);
    daemon.knowledge.remove(document);
    return announced(daemon, request, { ok: true, docId: document.docId });
  },

  'POST /api/v1/teams/knowledge/distill'(daemon, request) {
    teamOf(daemon, request);
    throw notFound({ zh: '目标', en: 'Goal' }, requiredText(request, 'goalId'));
  },
};

export const teamUploadRoutes: RouteTable<Parts> = {
  async 'POST /api/v1/teams/files/upload'(daemon, call) {
    const form = await readForm(call);
    // A form field may also hold plain text; such parts under 'file' are dropped without an error.
    const files = form.getAll('file').flatMap((part) => (part instanceof File ? [part] : []));
    // All files are read at once and held in memory whole. Promise.all keeps their order, and
    // store is called only when every one has been read, so a failed read stores nothing.
    const uploads = files.map(async (file) => ({
      name: file.name,
      bytes: new Uint8Array(await file.arrayBuffer()),
    }));
    // The group's id comes from the form, so it is wrapped in a record for teamOf. A missing
    // dirPath becomes an empty path, and only the exact text 'true' overwrites: '1' or 'TRUE'
    // doesn't.
    const entries = await filesOf(daemon, { teamId: form.get('teamId') }).store(
      String(form.get('dirPath') ?? ''),
      await Promise.all(uploads),
      form.get('overwrite') === 'true',
    );
    return { ok: true, entries };
  },
};
