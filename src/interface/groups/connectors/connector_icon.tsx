/*
 * Draws a small icon for a connector, chosen by its kind.
 */
import { BookText, Bot, GitBranch, type LucideIcon, MessageCircle, Rss, Webhook } from 'lucide-react';
import { connectorKindOf } from './connector_kinds';

const ICONS: Readonly<Record<string, LucideIcon>> = {
  zuli: Bot,
  '@tessarin.webhook': Webhook,
  '@tessarin.rss': Rss,
  '@tessarin.notion': BookText,
  '@tessarin.github': GitBranch,
};

export function ConnectorIcon({ pluginId, className }: { pluginId?: string; className?: string }) {
  // Mapping the id to its kind first gives all Zuli ids one icon; kinds without an entry get the
  // speech bubble.
  const Icon = ICONS[connectorKindOf(pluginId)] ?? MessageCircle;
  return <Icon aria-hidden className={className} />;
}
