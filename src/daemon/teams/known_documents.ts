import type { TeamKnowledgeDoc } from '../../shared/api/team_knowledge_records';
import type { KnowledgeStore } from './knowledge_store';
import type { TeamPost, TeamWork } from './team_work';

/** The limit that the form names, for all documents together that are always loaded. */
const MOST_LOADED_BYTES = 16 * 1024;

interface KnownDocuments {
  /** Those whose text the member always has. */
  loaded: readonly TeamKnowledgeDoc[];
  /** Those of which it knows what they are for, and reads the text when it needs it. */
  listed: readonly TeamKnowledgeDoc[];
}

interface Parts {
  knowledge: KnowledgeStore;
  teamWork: Pick<TeamWork, 'namesOf'>;
}

/** The documents that are meant for a member of a project group. */
export function documentsFor({ knowledge, teamWork }: Parts, { team, member }: TeamPost): KnownDocuments {
  const documents = knowledge
    .listFor(team.id, teamWork.namesOf(member))
    .filter(({ status }) => status === 'active');
  let room = MOST_LOADED_BYTES;
  const loaded = documents.filter(({ loadMode, contentMd = '' }) => {
    const size = Buffer.byteLength(contentMd);
    if (loadMode !== 'always' || size > room) return false;
    room -= size;
    return true;
  });
  return { loaded, listed: documents.filter((document) => !loaded.includes(document)) };
}
