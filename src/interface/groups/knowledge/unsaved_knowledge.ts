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

/** What was typed and not saved, by document. It outlives the screen, the page and a crash. */
export class UnsavedKnowledge {
  private readonly drafts = new Map<string, KnowledgeDraft>();
  /** The groups whose new document waits behind another one. */
  readonly leftNewTeams = new Set<string>();

  constructor(private readonly texts: Pick<typeof unsavedTexts, 'read' | 'keep'>) {}

  get(key: string): KnowledgeDraft | undefined {
    const draft = this.drafts.get(key) ?? storedDraft(this.texts.read(`knowledge:${key}`));
    if (draft) this.drafts.set(key, draft);
    return draft;
  }

  set(key: string, draft: KnowledgeDraft): void {
    this.drafts.set(key, draft);
    this.texts.keep(`knowledge:${key}`, draft);
  }

  delete(key: string): void {
    this.drafts.delete(key);
    this.texts.keep(`knowledge:${key}`, null);
  }
}
