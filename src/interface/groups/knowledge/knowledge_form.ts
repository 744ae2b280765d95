import type { TeamKnowledgeDoc } from '../../../shared/api/team_knowledge_records';
import { type KnowledgeKind, type LoadMode, readKind, readLoadMode } from './knowledge_words';

const MAX_TAGS = 16;

/** As typed. */
export interface KnowledgeFields {
  title: string;
  kind: KnowledgeKind;
  loadMode: LoadMode;
  trigger: string;
  role: string;
  tags: string;
  content: string;
  changeSummary: string;
}

export interface KnowledgeDraft {
  /** The version on which the user works; null for a new document. */
  base: TeamKnowledgeDoc | null;
  fields: KnowledgeFields;
}

export interface KnowledgeDocSaveInput {
  /** Left out for a new document. */
  docId?: string;
  /** On which the user has worked. */
  expectedVersion?: number;
  kind: KnowledgeKind;
  loadMode: LoadMode;
  title: string;
  triggerSummary: string;
  roleScope: string | null;
  tags: string[];
  contentMd: string;
  changeSummary: string;
}

export const readKnowledgeFields = (doc: TeamKnowledgeDoc | null): KnowledgeFields => ({
  title: doc?.title ?? '',
  kind: readKind(doc?.kind),
  loadMode: readLoadMode(doc?.loadMode),
  trigger: doc?.triggerSummary ?? '',
  role: doc?.roleScope ?? '',
  tags: (doc?.tags ?? []).join(', '),
  content: doc?.contentMd ?? '',
  changeSummary: '',
});

export function parseTags(text: string): string[] {
  const tags = text.split(/[,，]/).map((tag) => tag.trim());
  return [...new Set(tags.filter(Boolean))].slice(0, MAX_TAGS);
}

/** Only a procedure that is read when needed must say when that is. */
export const needsTrigger = ({ kind, loadMode }: Pick<KnowledgeFields, 'kind' | 'loadMode'>): boolean =>
  kind === 'sop' && loadMode === 'on_demand';

/** The way in which a kind is usually read. */
export const usualLoadMode = (kind: KnowledgeKind): LoadMode => (kind === 'charter' ? 'always' : 'on_demand');

/** Whether there is something that a new version would hold. */
export function hasChanges(fields: KnowledgeFields, doc: TeamKnowledgeDoc): boolean {
  const stored = readKnowledgeFields(doc);
  const withoutLooseEnds = (all: KnowledgeFields) => ({
    ...all,
    role: all.role.trim(),
    tags: parseTags(all.tags),
    changeSummary: all.changeSummary.trim(),
  });
  return JSON.stringify(withoutLooseEnds(fields)) !== JSON.stringify(withoutLooseEnds(stored));
}

/** Whether something is written that would be lost with the draft. */
export function hasUnsavedText({ base, fields }: KnowledgeDraft): boolean {
  if (base) return hasChanges(fields, base);
  const { title, trigger, role, tags, content, changeSummary } = fields;
  return [title, trigger, role, tags, content, changeSummary].some((text) => text.trim() !== '');
}

/** A document stays with a post that gets another name, which makes no new version. What the user has written there stays. */
export function followRenamedPost(draft: KnowledgeDraft, doc: TeamKnowledgeDoc | null): KnowledgeDraft {
  const { base, fields } = draft;
  const isSameVersion = base && doc && base.currentVersion === doc.currentVersion;
  if (!isSameVersion || base.roleScope === doc.roleScope) return draft;
  const isOwn = fields.role.trim() !== (base.roleScope ?? '');
  return { base: doc, fields: isOwn ? fields : { ...fields, role: doc.roleScope ?? '' } };
}

export type RequiredField = 'title' | 'trigger' | 'content';

/** The first field that keeps the document from being saved. */
export function findMissingField(fields: KnowledgeFields): RequiredField | null {
  if (!fields.title.trim()) return 'title';
  if (needsTrigger(fields) && !fields.trigger.trim()) return 'trigger';
  return fields.content.trim() ? null : 'content';
}

export const buildSaveInput = (
  fields: KnowledgeFields,
  doc: TeamKnowledgeDoc | null,
): KnowledgeDocSaveInput => ({
  ...(doc && { docId: doc.docId, expectedVersion: doc.currentVersion }),
  kind: fields.kind,
  loadMode: fields.loadMode,
  title: fields.title.trim(),
  triggerSummary: fields.trigger.trim(),
  roleScope: fields.role.trim() || null,
  tags: parseTags(fields.tags),
  contentMd: fields.content.trim(),
  changeSummary: fields.changeSummary.trim(),
});
