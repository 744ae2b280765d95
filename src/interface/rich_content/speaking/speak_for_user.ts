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

/** The one way in which extensions and the cards of answers say something in the user's name. */
export function createSpeaking() {
  const question = atom<SpeechQuestion | null>(null);

  return {
    question: readonlyType(question),

    /** Shows the user all of it and says it after a yes. Answers whether it was said. */
    async speakForUser({ from, text }: OfferedWords, say: (text: string) => Promise<void>): Promise<boolean> {
      const words = text.trim();
      // One at a time: other words must not slip in under the user's hand.
      if (words === '' || question.get()) return false;
      const whole = `${from}\n\n${words}`;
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
