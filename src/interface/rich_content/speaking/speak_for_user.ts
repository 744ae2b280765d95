import { atom, readonlyType } from 'nanostores';
import { toastError } from '../../design/notify';

/** Something that isn't the user's would have the user say this. */
export interface OfferedWords {
  /** Who has written them, as the user and the model read it above them. */
  from: string;
  text: string;
}

interface SpeechQuestion {
  /** All that will be said. */
  text: string;
  answer(isWanted: boolean): void;
}

const MOST_BLANKS = 40;
/** All but those that join the letters of some scripts and the parts of an emoji. */
const INVISIBLE = /(?!\n|\t|\u200c|\u200d|\ufe0f)(?:\p{Cc}|\p{Default_Ignorable_Code_Point}|\u2800)/gu;
const JOINERS = /(\u200c|\u200d|\ufe0f){2,}/g;

/** The text as it can be seen: signs without a shape, and gaps that push the rest out of sight, could hide words. */
function withoutHiddenWords(text: string): string {
  return text
    .replace(/\r\n?|[\u2028\u2029]/g, '\n')
    .replace(INVISIBLE, '')
    .replace(JOINERS, '$1')
    .replace(new RegExp(`[^\\S\\n]{${MOST_BLANKS},}`, 'g'), ' '.repeat(MOST_BLANKS))
    .replace(/\s*\n\s*\n\s*\n/g, '\n\n')
    .trim();
}

/** The one way in which extensions and the cards of answers say something in the user's name. */
export function createSpeaking() {
  const question = atom<SpeechQuestion | null>(null);

  return {
    question: readonlyType(question),

    /** Shows the user all of it and says it after a yes. Answers whether it was said. */
    async speakForUser({ from, text }: OfferedWords, say: (text: string) => Promise<void>): Promise<boolean> {
      const words = withoutHiddenWords(text);
      // One at a time: other words must not slip in under the user's hand.
      if (words === '' || question.get()) return false;
      const whole = `${withoutHiddenWords(from).replace(/\s+/g, ' ')}\n\n${words}`;
      const isWanted = await new Promise<boolean>((answer) => question.set({ text: whole, answer }));
      question.set(null);
      if (!isWanted) return false;
      try {
        await say(whole);
      } catch (error) {
        toastError(error);
        throw error;
      }
      return true;
    },
  };
}

export const speaking = createSpeaking();
export const { speakForUser } = speaking;
