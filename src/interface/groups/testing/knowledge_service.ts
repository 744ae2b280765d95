/*
 * Builds an in-memory double of the knowledge calls, in which each document is stored with its
 * history. Seeds, creations, edits and rollbacks all go through `put`, which numbers the version,
 * moves the clock and appends to the history. A change of status bypasses it and adds no version.
 */
import { Failure } from '../../../shared/api/failure';
import type { TeamKnowledgeDoc, TeamKnowledgeVersion } from '../../../shared/api/team_knowledge_records';
import type { DesktopBridge } from '../../data/page';

interface StoredDoc {
  doc: TeamKnowledgeDoc;
  versions: TeamKnowledgeVersion[];
}

/** Keeps knowledge documents in memory and answers like the daemon. */
export function createKnowledgeService(docs: readonly TeamKnowledgeDoc[] = []) {
  const stored = new Map<string, StoredDoc>();
  // A clock of its own, moved one hour by each `put`, keeps times rising and the same in each run.
  let time = Date.UTC(2026, 5, 1, 9);

  function put(doc: TeamKnowledgeDoc, entry: Partial<TeamKnowledgeVersion> = {}): TeamKnowledgeDoc {
    // A seed passes through here too: one without a version is stored as 1, one that says 3 as 4.
    const version = (doc.currentVersion ?? 0) + 1;
    const { kind, loadMode, title, triggerSummary, contentMd } = doc;
    time += 3_600_000;
    const text = { kind, loadMode, title, triggerSummary, contentMd };
    // `entry` comes last so that a rollback can replace the origin 'user'.
    const latest = { version, createdAtMs: time, origin: 'user', ...text, ...entry };
    const next = { ...doc, currentVersion: version, updatedAtMs: time, lastOrigin: latest.origin };
    stored.set(doc.docId, { doc: next, versions: [...(stored.get(doc.docId)?.versions ?? []), latest] });
    return next;
  }
  function requireDoc(docId: string): StoredDoc {
    const found = stored.get(docId);
    if (!found) throw new Failure(`HTTP 404 NOT_FOUND [req_1] Document not found: ${docId}`, { status: 404 });
    return found;
  }
  for (const doc of docs) put({ status: 'active', ...doc });

  const members = {
    async listTeamKnowledge({ kind, status, q = '' }) {
      const all = [...stored.values()].map(({ doc }) => doc);
      // An empty `q` is part of every title, but a document without a title is never listed.
      const isWanted = (doc: TeamKnowledgeDoc) =>
        (!kind || doc.kind === kind) && (!status || doc.status === status) && doc.title?.includes(q);
      return { docs: all.filter(isWanted), distillRuns: [] };
    },
    getTeamKnowledgeDoc: async ({ docId }) => requireDoc(docId),
    async createTeamKnowledgeDoc({ teamId: _teamId, changeSummary, ...text }) {
      return put({ ...text, docId: `doc_${stored.size + 1}`, status: 'active' }, { changeSummary });
    },
    async updateTeamKnowledgeDoc({ teamId: _teamId, docId, expectedVersion, changeSummary, ...text }) {
      const { doc } = requireDoc(docId);
      // An edit must name the version it was based on; leaving it out is a conflict too.
      if (expectedVersion !== doc.currentVersion)
        throw new Failure('HTTP 409', { status: 409, explanation: 'version conflict' });
      return put({ ...doc, ...text }, { changeSummary });
    },
    async setTeamKnowledgeDocStatus({ docId, status }) {
      const found = requireDoc(docId);
      found.doc = { ...found.doc, status };
      return found.doc;
    },
    async deleteTeamKnowledgeDoc({ docId }) {
      stored.delete(docId);
      return {};
    },
    async rollbackTeamKnowledgeDoc({ docId, targetVersion }) {
      const { doc, versions } = requireDoc(docId);
      const target = versions.find(({ version }) => version === targetVersion);
      const { contentMd, title } = target ?? {};
      // History only grows: going from version 3 back to 1 stores version 4 with the text and
      // title of 1, while the other fields stay current.
      return put({ ...doc, contentMd, title }, { origin: 'rollback', rolledBackFromVersion: targetVersion });
    },
  } satisfies DesktopBridge;

  return { members, put, requireDoc };
}
