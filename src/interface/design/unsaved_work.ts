import { atom, readonlyType } from 'nanostores';

/** Something typed or chosen that nothing keeps yet. */
export interface UnsavedWork {
  /** The part of the window that it lives in; see `UnsavedWorkArea`. What outlives all routes names `window`. */
  area: string;
  /** The name that the user knows it by, such as the title of its dialog. */
  getName(): string;
  hasChanges(): boolean;
  /** While it is being saved, the way to what comes of it takes nothing away. */
  isSaving?(): boolean;
  /** What is said ends with its window, and its words come into a draft, which is kept. */
  isDictation?: true;
}

export interface UnsavedWorkQuestion {
  names: readonly string[];
  /** Agents are at work, which would end. */
  endsWork: boolean;
  /** The names are those of files that still come from the web. */
  areDownloads: boolean;
  answer(isLeaving: boolean): void;
}

/** All unsaved work of a window, for whoever is about to end or replace what the window shows. */
export function createUnsavedWork() {
  const works = new Set<UnsavedWork>();
  const question = atom<UnsavedWorkQuestion | null>(null);

  function find(isLost: (work: UnsavedWork) => boolean = () => true): string[] {
    const lost = [...works].filter((work) => isLost(work) && work.hasChanges());
    return [...new Set(lost.map((work) => work.getName()))];
  }

  /** Answers whether the user lets it go. Who asks later takes the place of who asked before. */
  function ask(names: readonly string[], endsWork = false, areDownloads = false): Promise<boolean> {
    question.get()?.answer(false);
    return new Promise((resolve) => {
      const asked: UnsavedWorkQuestion = {
        names,
        endsWork,
        areDownloads,
        answer(isLeaving) {
          if (question.get() === asked) question.set(null);
          resolve(isLeaving);
        },
      };
      question.set(asked);
    });
  }

  return {
    /** For the dialog that puts it to the user. */
    question: readonlyType(question),

    report(work: UnsavedWork): () => void {
      works.add(work);
      return () => {
        works.delete(work);
      };
    },

    /** The names of what would be lost. */
    find,
    ask,

    /** Does it at once where nothing would be lost, else when the user has agreed. */
    leave(go: () => void, isLost?: (work: UnsavedWork) => boolean): void {
      const names = find(isLost);
      if (names.length === 0) go();
      else void ask(names).then((isLeaving) => isLeaving && go());
    },
  };
}

export const unsavedWork = createUnsavedWork();
