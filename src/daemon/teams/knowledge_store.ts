import { join } from 'node:path';
import type { TeamKnowledgeDoc, TeamKnowledgeVersion } from '../../shared/api/team_knowledge_records';
import { notFound, Refusal } from '../common/refusal';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';
import type { StoredTeam } from './team_store';

/** The members of a document that every version keeps. */
interface VersionText {
  kind: string;
  loadMode: string;
  title: string;
  triggerSummary: string;
  contentMd: string;
}

export interface KnowledgeText extends VersionText {
  roleScope: string | null;
  tags: string[];
}

type StoredDocument = TeamKnowledgeDoc &
  KnowledgeText & {
    teamId: string;
    currentVersion: number;
    versions: (TeamKnowledgeVersion & VersionText)[];
  };

type Origin = Pick<TeamKnowledgeVersion, 'changeSummary' | 'rolledBackFromVersion'> & { origin: string };

/** Documents name a post as people write it. */
export const isSameRole = (left: string, right: string): boolean =>
  left.trim().toLowerCase() === right.trim().toLowerCase();

/** Whom a document is for: one of the group's names, or several, with the commas between them. */
export const rolesIn = (scope: string, names: readonly string[]): string[] =>
  names.some((name) => isSameRole(name, scope)) ? [scope] : scope.split(/([,，、;；]\s*)/);

/** Documents of the project groups; a change adds a version and none is ever lost. */
export class KnowledgeStore {
  private readonly documents: JsonList<StoredDocument>;

  constructor(folder: string) {
    this.documents = new JsonList(join(folder, 'team_knowledge.json'), {
      noun: { zh: '知识文档', en: 'Knowledge document' },
      idOf: ({ docId }) => docId,
    });
  }

  list(teamId: string): TeamKnowledgeDoc[] {
    return this.documents.items.filter((document) => document.teamId === teamId).map(withoutVersions);
  }

  require(teamId: string, docId: string): StoredDocument {
    return this.documents.require(docId, (document) => document.teamId === teamId);
  }

  create(teamId: string, text: KnowledgeText, changeSummary: string): TeamKnowledgeDoc {
    const blank = { docId: newId('doc'), teamId, status: 'active', hitCount: 0, sourceGoalIds: [] };
    return this.store(
      { ...blank, ...text, currentVersion: 0, versions: [] },
      { origin: 'user', changeSummary },
    );
  }

  /** Refuses a change that was made on an older version than the latest. */
  update(
    document: StoredDocument,
    text: Partial<KnowledgeText>,
    { changeSummary, expectedVersion }: { changeSummary: string; expectedVersion: number | null },
  ): TeamKnowledgeDoc {
    if (expectedVersion !== null && expectedVersion !== document.currentVersion) {
      const detail = `expected ${expectedVersion}, found ${document.currentVersion}`;
      throw new Refusal('aborted', `[CONFLICT] version conflict: ${detail}`);
    }
    return this.store({ ...document, ...text }, { origin: 'user', changeSummary });
  }

  /** Makes the text of an earlier version the latest one. */
  rollBack(document: StoredDocument, targetVersion: number, reason: string): TeamKnowledgeDoc {
    const target = document.versions.find(({ version }) => version === targetVersion);
    if (!target) throw notFound({ zh: '版本', en: 'Version' }, String(targetVersion));
    const origin = { origin: 'rollback', rolledBackFromVersion: targetVersion, changeSummary: reason };
    return this.store({ ...document, ...versionText(target) }, origin);
  }

  setStatus(document: StoredDocument, status: string): TeamKnowledgeDoc {
    return withoutVersions(this.documents.put({ ...document, status, updatedAtMs: Date.now() }));
  }

  /** For somebody who needs the document; that is counted, but is no change of it. */
  recall(docId: string): StoredDocument {
    const document = this.documents.require(docId);
    return this.documents.put({ ...document, hitCount: (document.hitCount ?? 0) + 1 });
  }

  /** Has the documents for a post stay with it; answers whether there are any. `names` are all that the group has. */
  renameRole(teamId: string, from: string, to: string, names: readonly string[]): boolean {
    const renamed = this.documents.items.flatMap((document) => {
      if (document.teamId !== teamId || document.roleScope === null) return [];
      const roles = rolesIn(document.roleScope, names);
      const roleScope = roles.map((role) => (isSameRole(role, from) ? to : role)).join('');
      return roleScope === document.roleScope ? [] : { ...document, roleScope };
    });
    for (const document of renamed) this.documents.put({ ...document, updatedAtMs: Date.now() });
    return renamed.length > 0;
  }

  remove(document: StoredDocument): void {
    this.documents.removeWhere((other) => other === document);
  }

  forget(team: StoredTeam): void {
    this.documents.removeWhere((document) => document.teamId === team.id);
  }

  private store(document: StoredDocument, origin: Origin): TeamKnowledgeDoc {
    const createdAtMs = Date.now();
    const version = document.currentVersion + 1;
    const latest = { version, createdAtMs, ...origin, ...versionText(document) };
    return withoutVersions(
      this.documents.put({
        ...document,
        currentVersion: version,
        updatedAtMs: createdAtMs,
        lastOrigin: origin.origin,
        versions: [...document.versions, latest],
      }),
    );
  }
}

function versionText({ kind, loadMode, title, triggerSummary, contentMd }: VersionText): VersionText {
  return { kind, loadMode, title, triggerSummary, contentMd };
}

function withoutVersions({ versions: _versions, ...document }: StoredDocument): TeamKnowledgeDoc {
  return document;
}
