/*
 * Picks an icon by the item's category and draws it on a muted tile.
 */
import {
  Database,
  Layers,
  type LucideIcon,
  Plug,
  SlidersHorizontal,
  Sparkles,
  Wrench,
  Zap,
} from 'lucide-react';
import type { CapabilityItem } from '../../providers/capability_item';

/**
 * The `undefined` in the type makes the compiler ask for a fallback, since a category can be any
 * string.
 */
const ICONS: Readonly<Record<string, LucideIcon | undefined>> = {
  apps: Database,
  connections: SlidersHorizontal,
  events: Zap,
  mcp: Plug,
  skills: Sparkles,
  tools: Wrench,
};

export function CapabilityIcon({ item }: { item: Pick<CapabilityItem, 'category'> }) {
  // A category without an entry gets `Layers`.
  const Icon = ICONS[item.category] ?? Layers;
  return (
    <span className="grid size-control-lg shrink-0 place-content-center rounded-lg bg-muted/half text-muted-foreground">
      <Icon aria-hidden strokeWidth={1.75} className="size-icon-sm" />
    </span>
  );
}
