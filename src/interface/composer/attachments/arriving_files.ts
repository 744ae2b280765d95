import { atom, readonlyType } from 'nanostores';
import type { AddedParts } from '../chat_composer_props';
import type { InsertionPoint } from '../draft/draft_editor';

/** Whether files for the shown conversation are on their way, and whether a message waits for them or for words. */
export type Arrival = 'none' | 'arriving' | 'sent when there' | 'sent when written down';

interface Expected extends Pick<InsertionPoint, 'isHere'> {
  isSpoken?: true;
}

/**
 * Files come into a draft some time after they were pasted, and words after they were spoken. A message that is sent
 * meanwhile waits for them.
 */
export function createArrivingFiles() {
  const arrival = atom<Arrival>('none');
  const expected = new Set<Expected>();
  let shownSession: string | null | undefined;
  let message: { missing: Set<Expected>; session: typeof shownSession; send(): void } | null = null;

  function findArrival(): Arrival {
    const here = [...expected].filter((each) => each.isHere());
    const awaited = here.filter((each) => message?.missing.has(each));
    const isFile = ({ isSpoken }: Expected) => !isSpoken;
    if (awaited.some(isFile)) return 'sent when there';
    if (awaited.length > 0) return 'sent when written down';
    return here.some(isFile) ? 'arriving' : 'none';
  }

  const update = () => arrival.set(findArrival());

  /** Answers whether a message has waited in vain. */
  function settle(arrived: Expected, isWhole: boolean): boolean {
    expected.delete(arrived);
    let isKept = false;
    if (message?.missing.delete(arrived)) {
      // What was refused, or came into a conversation that the user has left, is for the user to see first.
      isKept = !isWhole || !arrived.isHere();
      if (isKept) message = null;
      else if (message.missing.size === 0) {
        // The screen learns of the new draft first.
        setTimeout(message.send);
        message = null;
      }
    }
    update();
    return isKept;
  }

  function end(point: InsertionPoint, parts: AddedParts, count: number): void {
    point.insert(parts);
    settle(point, !!parts && parts.length >= count);
  }

  function keep(): boolean {
    const wasWaiting = arrival.get().startsWith('sent');
    message = null;
    update();
    return wasWaiting;
  }

  return {
    arrival: readonlyType(arrival),

    /**
     * Several conversations may share a draft. Answers whether a message was waiting in another one than that on show
     * now: it stays in the draft.
     */
    show(session: typeof shownSession): boolean {
      shownSession = session;
      update();
      if (!message || !session || !arrival.get().startsWith('sent')) return false;
      // A new conversation gets its session with the first file.
      message.session ||= session;
      return message.session !== session && keep();
    },

    /** Puts in what the user chooses; a message waits only for what he has chosen. */
    async choose(
      point: InsertionPoint,
      choose: (expectFiles: (count: number) => void) => AddedParts | Promise<AddedParts>,
    ): Promise<void> {
      let parts: AddedParts = null;
      let chosenCount = 0;
      try {
        parts = await choose((count) => {
          chosenCount = count;
          expected.add(point);
          update();
        });
      } catch {
        // The screen that chooses tells of it.
      }
      end(point, parts, chosenCount);
    },

    /** `count` is how many files the user gave, where that is known. */
    add(point: InsertionPoint, added: AddedParts | Promise<AddedParts>, count = 0): void {
      if (!(added instanceof Promise)) {
        point.insert(added);
        return;
      }
      expected.add(point);
      update();
      added.then(
        (parts) => end(point, parts, count),
        () => end(point, null, count),
      );
    },

    /**
     * Words are being written down for a conversation. The answer is to be told whether they have come, and answers
     * whether a message has waited in vain.
     */
    expectWords({ isHere }: Pick<InsertionPoint, 'isHere'>): (isThere: boolean) => boolean {
      const words: Expected = { isHere, isSpoken: true };
      expected.add(words);
      update();
      return (isThere) => settle(words, isThere);
    },

    /** Sends at once, or when all is there that the user has given to this conversation. */
    send(send: () => void): void {
      const missing = new Set([...expected].filter((point) => point.isHere()));
      message = missing.size > 0 ? { missing, session: shownSession, send } : null;
      update();
      if (!message) send();
    },

    /** The user has thought again. Answers whether a message was waiting. */
    keep,
  };
}
