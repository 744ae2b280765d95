/*
 * Draws one memory: its category, score and recall count, then its key steps with a bar for what
 * they contributed, its full text and its two times. It keeps no state and relies on
 * `describeMemory` having filled in category, score and steps. Editing is handed to the parent
 * through `onEdit`.
 */
import { Pencil } from 'lucide-react';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { AsWritten } from '../../rich_content/as_written';
import { useFormats } from '../../texts/formats';
import type { ShownMemory } from './memory_entries';
import { useMemoryTexts } from './memory_texts';

/**
 * Takes a share from 0 to 1 and gives whole percents. Rounding matters, as 0.29 * 100 is slightly
 * below 29 in floating point.
 */
const percentOf = (share: number) => Math.round(share * 100);

interface MemoryCardProps {
  memory: ShownMemory;
  isSaving: boolean;
  onEdit(): void;
}

/**
 * The bar's width is held between 5% and 100%, so a tiny share can still be seen, while the number
 * beside it is the real one: 0.01 draws a bar of 5% labelled 1%.
 */
export function MemoryCard({ memory, isSaving, onEdit }: MemoryCardProps) {
  const texts = useMemoryTexts();
  const { formatMoment } = useFormats();
  // Zero counts as no time, just like null and undefined.
  const timeOf = (at: number | null | undefined, otherwise: string) => (at ? formatMoment(at) : otherwise);
  return (
    <article className="memory-card" data-testid="jitrl-memory-card">
      <header>
        <Badge size="2xs" testid="memory-task-category">
          {texts.nameOf(memory.taskCategory)}
        </Badge>
        <Badge size="2xs" variant="success" testid="memory-contribution-score">
          {texts.score(percentOf(memory.contributionScore))}
        </Badge>
        <span>{texts.recalled(memory.recallCount ?? 0)}</span>
        <Button variant="ghost" size="xs" disabled={isSaving} onClick={onEdit}>
          <Pencil aria-hidden />
          {texts.edit}
        </Button>
      </header>
      <ol data-testid="memory-key-steps">
        {memory.keySteps.map(({ step, contribution, toolOrSkill, rationale }, index) => (
          <li key={index}>
            <span>#{index + 1}</span>
            <span>
              {step}
              {toolOrSkill && <code>{toolOrSkill}</code>}
              {rationale && <small>{texts.nameOf(rationale)}</small>}
            </span>
            <span aria-hidden className="memory-bar">
              <span style={{ width: `${percentOf(Math.min(1, Math.max(0.05, contribution)))}%` }} />
            </span>
            <span>{percentOf(contribution)}%</span>
          </li>
        ))}
      </ol>
      <p>
        <AsWritten text={memory.content} />
      </p>
      <footer>
        {texts.firstWritten}
        {timeOf(memory.firstWrittenAtMs, texts.unknown)} · {texts.lastRecalled}
        {timeOf(memory.lastRecalledAtMs, texts.never)}
      </footer>
    </article>
  );
}
