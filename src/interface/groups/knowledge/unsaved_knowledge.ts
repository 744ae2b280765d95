import { parseRecord } from '../../../shared/api/json_record';
import { dictionary, each, list, nullable, record, required, text } from '../../data/shapes/record_shape';
import { knowledgeDoc } from '../../data/shapes/team_shapes';
import { createPageStorage } from '../../stores/page_storage';
import { type KnowledgeDraft, type KnowledgeFields, readKnowledgeFields } from './knowledge_form';
import { readKind, readLoadMode } from './knowledge_words';

const STORAGE_KEY = 'tessarin.unsaved_knowledge';

interface StoredKnowledge {
  drafts: Record<string, KnowledgeDraft>;
  creatingTeams: string[];
}

const fields = record<KnowledgeFields>({
  ...each(required(text, ''), 'title', 'trigger', 'role', 'tags', 'content', 'changeSummary'),
  kind: (kind) => readKind(text(kind)),
  loadMode: (mode) => readLoadMode(text(mode)),
});
const draft = record<KnowledgeDraft>({
  base: required(nullable(knowledgeDoc), null),
  fields: required(fields, readKnowledgeFields(null)),
});
const storedKnowledge = record<StoredKnowledge>({
  drafts: required(dictionary(draft), {}),
  creatingTeams: required(list(text), []),
});

/** What was typed and not saved. It outlives the screen and, once it was stored, the page. */
export class UnsavedKnowledge {
  readonly drafts: Map<string, KnowledgeDraft>;
  /** The groups in which a new document was being written last. */
  readonly creatingTeams: Set<string>;

  constructor(private readonly storage = createPageStorage(() => undefined)) {
    const stored = storedKnowledge(parseRecord(storage.read(STORAGE_KEY) ?? ''));
    this.drafts = new Map(Object.entries(stored?.drafts ?? {}));
    this.creatingTeams = new Set(stored?.creatingTeams);
  }

  readonly store = (): void => {
    const drafts = Object.fromEntries(this.drafts);
    this.storage.write(STORAGE_KEY, JSON.stringify({ drafts, creatingTeams: [...this.creatingTeams] }));
  };
}
