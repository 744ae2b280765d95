import { RecentMap } from '../state/recent_map';

/** More than anybody makes until they press the button again. */
const MOST_KEYS = 1000;

/**
 * A client whose answer got lost asks again, with the same key: what the first request made, or is still making, answers
 * that too. What was refused can be tried again.
 */
export function createRepeatedRequests() {
  const answers = new RecentMap<Promise<unknown>>(MOST_KEYS);
  return async (address: string, key: string | undefined, act: () => Promise<unknown>): Promise<unknown> => {
    if (!key) return act();
    const name = `${address} ${key}`;
    const known = answers.get(name);
    if (known) return known;
    const answer = act();
    answers.set(name, answer);
    answer.catch(() => answers.delete(name));
    return answer;
  };
}
