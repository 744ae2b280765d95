/*
 * Folds a run of thoughts into one collapsible line that counts the steps and, once the stream is
 * over, adds their total duration. It starts closed and opens only by the user's choice, whether
 * or not the thoughts are still coming. The steps are rendered while it is open and removed on
 * closing, so a long run costs little when folded.
 */
import { ChevronDown, Lightbulb } from 'lucide-react';
import { useRef } from 'react';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import { mergeClasses } from '../../design/merge_classes';
import type { ThoughtPart } from '../../messages/records/chat_message';
import { useInLocale } from '../../texts/bilingual_text';
import { formatDurationMs } from '../../texts/formats';
import { formatReasoningText } from '../messages/prose_lines';
import './activity.css';

interface ReasoningGroupProps {
  parts: readonly ThoughtPart[];
  isStreaming: boolean;
}

/** Several steps of thinking in a row, under one line. */
export function ReasoningGroup({ parts, isStreaming }: ReasoningGroupProps) {
  const inLocale = useInLocale();
  const group = useRef<HTMLDivElement>(null);
  // Kept under the id of the first thought, so the choice survives when further steps join the
  // run; a key made from the last one would change with each step.
  const [isOpen, setOpen] = useKeptFlag(`thoughts:${parts[0]?.id}`, false);
  const { length: count } = parts;
  const label = isStreaming
    ? inLocale({ zh: `正在思考 (${count} 步)…`, en: `Thinking (${count} steps)…` })
    : inLocale({ zh: `已思考 (${count} 步)`, en: `Thought in ${count} steps` });
  // A missing or negative duration counts as zero, so it can't shorten the total: 1200, none and
  // -50 add up to 1200. The sum is worked out during the stream too, but shown only afterwards.
  const duration = formatDurationMs(
    parts.reduce((sum, { durationMs = 0 }) => sum + Math.max(0, durationMs), 0),
  );
  return (
    <div
      ref={group}
      data-testid="reasoning-group"
      data-state={isOpen ? 'open' : 'closed'}
      data-streaming={isStreaming}
    >
      <Collapsible
        open={isOpen}
        onOpenChange={(open) => toggleWithScrollAnchor(group.current, () => setOpen(open))}
      >
        <CollapsibleTrigger
          child={({ props }) => (
            <button
              {...props}
              type="button"
              className="activity-trigger"
              data-testid="reasoning-group-trigger"
            >
              <Lightbulb aria-hidden />
              <span
                className={mergeClasses(isStreaming && 'stream-text-shimmer')}
                data-testid="reasoning-group-label"
              >
                {label}
              </span>
              {!isStreaming && duration && <span>· {duration}</span>}
              <ChevronDown aria-hidden />
            </button>
          )}
        />
        <CollapsibleContent instant>
          {isOpen && (
            <div className="reasoning-steps" data-testid="reasoning-group-steps">
              {parts.map(({ id, text }, index) => (
                <p key={`${id}:${index}`} data-testid="reasoning-group-step">
                  {formatReasoningText(text)}
                </p>
              ))}
            </div>
          )}
        </CollapsibleContent>
      </Collapsible>
    </div>
  );
}
