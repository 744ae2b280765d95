import type { ContextItem } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import { type ContextCategory, contextCategories, contextCategoryOf, tokensOf } from './context_items';

const MINOR_SHARE = 0.01;
const ROUND_LABEL = /第\s*\d+\s*轮/;

export interface LegendEntry {
  key: string;
  label: string;
  share: number;
}

interface LegendGroup {
  category: ContextCategory;
  /** Its one member's name; a group of several has that of its category. */
  label: string | null;
  share: number;
}

/** A block that stands beside its own parts would count twice. */
const blocks: Readonly<Partial<Record<ContextCategory, string>>> = {
  conversation: 'history',
  tools: 'tools',
};

function groupContextLegend(entries: readonly LegendEntry[]): LegendGroup[] {
  return contextCategories.flatMap((category) => {
    const members = entries.filter(({ key, share }) => share > 0 && contextCategoryOf(key) === category);
    const parts = members.filter(({ key }) => key !== blocks[category]);
    const counted = parts.length > 0 ? parts : members;
    const [only] = counted;
    if (!only) return [];
    return [
      {
        category,
        label: counted.length === 1 ? only.label : null,
        share: sum(counted.map(({ share }) => share)),
      },
    ];
  });
}

interface ContextLegend {
  groups: LegendGroup[];
  /** Rounds of the conversation that hardly count by themselves. */
  minorRounds: LegendEntry[];
}

/** `all` is the whole composition, of which `shown` may be a part. */
export function buildContextLegend(
  shown: readonly ContextItem[],
  all: readonly ContextItem[],
  formatPercent: (share: number) => string,
): ContextLegend {
  const whole = sum(all.map(({ tokens }) => tokensOf(tokens)));
  const entries = shown
    .map(({ key, label, tokens, shareRate }) => ({
      key,
      label: label || key,
      share: shareRate ?? (whole > 0 ? tokensOf(tokens) / whole : 0),
    }))
    .filter(({ share }) => share > 0 && formatPercent(share) !== '0%');
  const isMinor = ({ key, label, share }: LegendEntry) =>
    share < MINOR_SHARE && (key.startsWith('conversation') || ROUND_LABEL.test(label));
  return { groups: groupContextLegend(entries), minorRounds: entries.filter(isMinor) };
}
