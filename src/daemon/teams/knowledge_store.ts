import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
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

/** How a member is called: by the post, and by who holds it. */
export interface MemberNames {
  title: string;
  name: string;
}

/** A part of the field that says whom a document is for. */
interface Role {
  text: string;
  /** Whether a post or a member is meant, for good; missing as long as nobody is called so, and for commas. */
  by?: keyof MemberNames;
}

type StoredDocument = TeamKnowledgeDoc &
  KnowledgeText & {
    teamId: string;
    roles?: Role[];
    currentVersion: number;
    versions: (TeamKnowledgeVersion & VersionText)[];
  };

/** A name means a post; only where no post is called so, a member. */
const KINDS = ['title', 'name'] as const;
const SEPARATOR = /([,，、;；]\s*)/;

type Origin = Pick<TeamKnowledgeVersion, 'changeSummary' | 'rolledBackFromVersion'> & { origin: string };

/** Documents name a post as people write it. */
const isSameRole = (left: string, right: string): boolean =>
  left.trim().toLowerCase() === right.trim().toLowerCase();

const textOfRoles = (roles: readonly Role[]): string => roles.map(({ text }) => text).join('');

/** Whom a document is for: one of the group's names, or several, with the commas between them. */
function findRoles({ roleScope, roles = [] }: StoredDocument, members: readonly MemberNames[]): Role[] {
  if (roleScope === null) return [];
  const find = (text: string): Role => {
    const by = KINDS.find((kind) => members.some((member) => isSameRole(member[kind], text)));
    return by && text.trim() !== '' ? { text, by } : { text };
  };
  // Whoever is meant stays so, whatever others are called later.
  if (roles.some(({ by }) => by) && textOfRoles(roles) === roleScope)
    return roles.map((role) => (role.by ? role : find(role.text)));
  const whole = find(roleScope);
  return whole.by ? [whole] : roleScope.split(SEPARATOR).map(find);
}

/** Documents of the project groups; a change adds a version and none is ever lost. */
export class KnowledgeStore {
  private readonly documents: JsonList<StoredDocument>;

  constructor(
    folder: string,
    private readonly membersOf: (teamId: string) => readonly MemberNames[],
  ) {
    this.documents = new JsonList(join(folder, 'team_knowledge.json'), {
      noun: { zh: '知识文档', en: 'Knowledge document' },
      idOf: ({ docId }) => docId,
    });
  }

  list(teamId: string): TeamKnowledgeDoc[] {
    return this.documents.items.filter((document) => document.teamId === teamId).map(withoutVersions);
  }

  /** Those for all, and those for one member. */
  listFor(teamId: string, member: MemberNames): TeamKnowledgeDoc[] {
    const members = this.membersOf(teamId);
    const isFor = (document: StoredDocument) =>
      !document.roleScope ||
      findRoles(document, members).some(({ text, by }) => by && isSameRole(member[by], text));
    return this.documents.items
      .filter((document) => document.teamId === teamId && isFor(document))
      .map(withoutVersions);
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

  /**
   * Has the documents for a post or a member stay with it; answers whether there are any. Where somebody else has the
   * old name or the new one, they stay for the old one.
   */
  renameRole(teamId: string, by: keyof MemberNames, from: string, to: string): boolean {
    const members = this.membersOf(teamId);
    const called = members.filter((member) => [from, to].some((text) => isSameRole(member[by], text)));
    if (to.trim() === '' || called.length !== 1) return false;
    const before = [...members, { title: '', name: '', [by]: from }];
    const isRenamed = (role: Role) => role.by === by && isSameRole(role.text, from);
    const renamed = this.documents.items.flatMap((document) => {
      const roles = document.teamId === teamId ? findRoles(document, before) : [];
      if (!roles.some(isRenamed)) return [];
      const latest = roles.map((role) => (isRenamed(role) ? { ...role, text: to } : role));
      return { ...document, roles: latest, roleScope: textOfRoles(latest), updatedAtMs: Date.now() };
    });
    this.documents.putAll(renamed);
    return renamed.length > 0;
  }

  /** Keeps whom the documents mean that were written before somebody was called so. */
  keepRoles(): void {
    const found = this.documents.items.flatMap((document) => {
      const roles = findRoles(document, this.membersOf(document.teamId));
      return isDeepStrictEqual(roles, document.roles ?? []) ? [] : { ...document, roles };
    });
    this.documents.putAll(found);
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
        roles: findRoles(document, this.membersOf(document.teamId)),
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

function withoutVersions({
  versions: _versions,
  roles: _roles,
  ...document
}: StoredDocument): TeamKnowledgeDoc {
  return document;
}
