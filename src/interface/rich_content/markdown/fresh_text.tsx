import { useRef } from 'react';
import { type FreshWords, revealWords } from './fresh_words';

/** The text that is being written: its newest words fade in. */
export function FreshText({ text }: { text: string }) {
  const shown = useRef<FreshWords | null>(null);
  shown.current = revealWords(shown.current, text, performance.now());
  const { settled, words } = shown.current;
  return (
    <>
      {settled}
      {words.map(({ start, text: word, position }) =>
        word.trim() === '' ? (
          word
        ) : (
          <span
            key={start}
            data-stream-word="new"
            className={`stream-typewriter-word${position > 0 ? ` tw-stagger-${Math.min(position, 8)}` : ''}`}
          >
            {word}
          </span>
        ),
      )}
    </>
  );
}
