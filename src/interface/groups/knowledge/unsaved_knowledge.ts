import { each, nullable, record, required, text } from '../../data/shapes/record_shape';
import { knowledgeDoc } from '../../data/shapes/team_shapes';
import type { unsavedTexts } from '../../stores/unsaved_texts';
import { type KnowledgeDraft, type KnowledgeFields, readKnowledgeFields } from './knowledge_form';
import { readKind, readLoadMode } from './knowledge_words';

const fields = record<KnowledgeFields>({
  ...each(required(text, ''), 'title', 'trigger', 'role', 'tags', 'content', 'changeSummary'),
  kind: (kind) => readKind(text(kind)),
  loadMode: (mode) => readLoadMode(text(mode)),
});
const storedDraft = record<KnowledgeDraft>({
  base: required(nullable(knowledgeDoc), null),
  fields: required(fields, readKnowledgeFields(null)),
});

/** Unsaved texts, by document. They outlive the screen, the page and a crash. */
export class UnsavedKnowledge {
  private readonly drafts = new Map<string, KnowledgeDraft>();
  /** The groups whose new document waits behind another one. */
  readonly leftNewTeams = new Set<string>();

  constructor(private readonly texts: Pick<typeof unsavedTexts, 'readAll' | 'keep' | 'isKept'>) {}

  get(key: string): KnowledgeDraft | undefined {
    const known = this.drafts.get(key);
    if (known) return known;
    const [kept, typed] = this.texts.readAll(`knowledge:${key}`, `typed_knowledge:${key}`);
    const draft = storedDraft(kept);
    // Earlier versions have kept both in one.
    if (draft) this.drafts.set(key, { ...draft, fields: fields(typed) ?? draft.fields });
    return this.drafts.get(key);
  }

  /** The document that a draft is based on may be long, and stays the same while somebody writes. */
  set(key: string, draft: KnowledgeDraft): void {
    const { base } = draft;
    const isKept = this.drafts.get(key)?.base === base && this.texts.isKept(`knowledge:${key}`);
    if (!isKept) this.texts.keep(`knowledge:${key}`, { base });
    this.texts.keep(`typed_knowledge:${key}`, draft.fields);
    this.drafts.set(key, draft);
  }

  delete(key: string): void {
    this.drafts.delete(key);
    this.texts.keep(`knowledge:${key}`, null);
    this.texts.keep(`typed_knowledge:${key}`, null);
  }
}
