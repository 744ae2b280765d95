import { useRef } from 'react';
import { type FreshWord, type FreshWords, revealWords } from './fresh_words';

/** Those that have come together. */
function groupWords(words: readonly FreshWord[]): FreshWord[][] {
  const groups: FreshWord[][] = [];
  for (const word of words) {
    const group = groups.at(-1);
    if (group?.[0]?.revealedAt === word.revealedAt) group.push(word);
    else groups.push([word]);
  }
  return groups;
}

function Word({ text, position }: FreshWord) {
  if (text.trim() === '') return text;
  const stagger = position > 0 ? ` tw-stagger-${Math.min(position, 8)}` : '';
  return (
    <span data-stream-word="new" className={`stream-typewriter-word${stagger}`}>
      {text}
    </span>
  );
}

/**
 * The text that is being written: its newest words fade in. Those of one frame share a fade, since each one that begins
 * takes the page as long as drawing a line.
 */
export function StreamTypewriterText({ text }: { text: string }) {
  const shown = useRef<FreshWords | null>(null);
  shown.current = revealWords(shown.current, text, performance.now());
  const { settled, words } = shown.current;
  return (
    <>
      {settled}
      {groupWords(words).map((group) => (
        <span key={group[0]?.start} className="stream-words">
          {group.map((word) => (
            <Word key={word.start} {...word} />
          ))}
        </span>
      ))}
    </>
  );
}
