import { RecentMap } from '../state/recent_map';

/** More than anybody asks for until the client comes for an answer that it has missed. */
const MOST_KEYS = 200;

/**
 * A client whose answer got lost asks for it by the key of the request, or sends the same again under that key: what the
 * first one made, or is still making, answers both. What was refused can be tried again.
 */
export function createRepeatedRequests() {
  const answers = new RecentMap<Promise<unknown>>(MOST_KEYS);
  const nameOf = (path: string, key: string) => `${path} ${key}`;
  return {
    once(path: string, key: string | undefined, act: () => Promise<unknown>): Promise<unknown> {
      if (!key) return act();
      const name = nameOf(path, key);
      const known = answers.get(name);
      if (known) return known;
      const answer = act();
      answers.set(name, answer);
      answer.catch(() => answers.delete(name));
      return answer;
    },

    find: (path: string, key: string): Promise<unknown> | undefined => answers.get(nameOf(path, key)),
  };
}
