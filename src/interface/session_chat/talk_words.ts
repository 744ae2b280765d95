import { map, readonlyType } from 'nanostores';
import { isNonBlankText } from '../../shared/api/json_value';
import { getSessionHistory } from '../data/session_operations';
import { isText } from '../messages/records/message_reading';
import { readStoredConversation } from './messages/stored_conversation';

const PAGE = 100;
/** A conversation that goes back further is known by the earliest words that were found. */
const MOST_PAGES = 10;
const MOST_CHARACTERS = 80;

/** The user's first words tell conversations apart: the daemon gives all of them one title. */
export function createTalkWords(readPage: typeof getSessionHistory) {
  const words = map<Record<string, string>>({});
  const idsBeingRead = new Set<string>();

  async function findFirstWords(projectId: string, sessionId: string): Promise<string> {
    let first = '';
    let beforeCursor: string | undefined;
    for (let count = 0; count < MOST_PAGES; count += 1) {
      const page = await readPage({ projectId, sessionId, limit: PAGE, beforeCursor });
      const texts = readStoredConversation(page.messages ?? [], sessionId)
        .filter(({ role }) => role === 'user')
        .flatMap(({ parts }) => parts.filter(isText).find(({ text }) => isNonBlankText(text))?.text ?? []);
      first = texts[0]?.trim().replaceAll(/\s+/g, ' ').slice(0, MOST_CHARACTERS) ?? first;
      const { hasMore, nextCursor } = page;
      if (!hasMore || !nextCursor || nextCursor === beforeCursor) break;
      beforeCursor = nextCursor;
    }
    return first;
  }

  return {
    words: readonlyType(words),

    /** Reads what isn't known yet. Without an answer a conversation goes by its time. */
    async read(agentId: string, sessionIds: readonly string[]): Promise<void> {
      for (const sessionId of sessionIds) {
        if (words.get()[sessionId] || idsBeingRead.has(sessionId)) continue;
        idsBeingRead.add(sessionId);
        const found = await findFirstWords(agentId, sessionId).catch(() => '');
        idsBeingRead.delete(sessionId);
        if (found) words.setKey(sessionId, found);
      }
    },
  };
}

/** Kept as long as the window: they take whole histories to find, and don't change. */
export const talkWords = createTalkWords(getSessionHistory);
