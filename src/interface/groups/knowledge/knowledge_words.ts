/*
 * Narrows the loose strings stored with a document to the known kinds and load modes, and chooses
 * badge variants and texts for them. Unknown or missing values never fail but get a fallback.
 */
import type { BadgeProps } from '../../design/badge';
import type { KnowledgeTexts } from './knowledge_texts';

export const KNOWLEDGE_KINDS = ['sop', 'charter', 'reference'] as const;
export type KnowledgeKind = (typeof KNOWLEDGE_KINDS)[number];
export const LOAD_MODES = ['on_demand', 'always'] as const;
export type LoadMode = (typeof LOAD_MODES)[number];

type Variant = BadgeProps['variant'];

const KIND_VARIANTS: Readonly<Record<KnowledgeKind, Variant>> = {
  sop: 'info',
  charter: 'default',
  reference: 'secondary',
};
const ORIGIN_VARIANTS = { auto_distilled: 'info', agent_authored: 'success', rollback: 'warning' } as const;
type KnownOrigin = keyof typeof ORIGIN_VARIANTS;

const isKind = (kind?: string): kind is KnowledgeKind => KNOWLEDGE_KINDS.some((known) => known === kind);
/**
 * Looks at own keys only, so that a string such as "toString" does not pass as a known origin.
 */
const isKnownOrigin = (origin?: string): origin is KnownOrigin =>
  origin !== undefined && Object.hasOwn(ORIGIN_VARIANTS, origin);

/**
 * The form needs a real kind, so an unknown one reads as "sop", while its badge below gets the
 * neutral variant instead.
 */
export const readKind = (kind?: string): KnowledgeKind => (isKind(kind) ? kind : 'sop');
export const readLoadMode = (mode?: string): LoadMode => (mode === 'always' ? mode : 'on_demand');

export const kindVariant = (kind?: string): Variant => (isKind(kind) ? KIND_VARIANTS[kind] : 'secondary');
export const originVariant = (origin?: string): Variant =>
  isKnownOrigin(origin) ? ORIGIN_VARIANTS[origin] : 'secondary';
export const originText = (origin: string | undefined, { origins }: KnowledgeTexts): string =>
  origins[isKnownOrigin(origin) ? origin : 'other'];
