/*
 * Picks a maker's glyph for a model by testing the provider name and the model id against an
 * ordered list of patterns. ProviderBrandIcon turns missing names into empty strings, asks
 * findModelBrand for a rule and draws the glyph which that rule names, or a generic bot when none
 * fits.
 */
import { Bot } from 'lucide-react';
import { mergeClasses } from '../design/merge_classes';
import { BrandSvg, brandGlyphs } from './brand_glyphs';

type BrandRule = readonly [brand: string, glyph: keyof typeof brandGlyphs, provider: RegExp, model?: RegExp];

/** The first match counts. */
const rules: readonly BrandRule[] = [
  ['openai', 'openai', /openai|codex/, /gpt|o1|o3/],
  ['anthropic', 'anthropic', /anthropic/, /claude/],
  ['gemini', 'google', /antigravity|gemini|google/, /gemini/],
  ['xai', 'xai', /xai|grok/, /grok/],
  ['deepseek', 'deepseek', /deepseek/, /deepseek/],
  ['minimax', 'minimax', /minimax/, /minimax|abab/],
  ['ollama', 'ollama', /ollama/],
];

export function findModelBrand(provider: string, modelId: string): BrandRule | undefined {
  const [providerName, model] = [provider, modelId].map((text) => text.trim().toLowerCase());
  // Each rule tests provider and model together, so the order of the list outweighs the provider:
  // "anthropic" with "gpt-4" gives openai, while "openrouter" with "claude-3" falls through to
  // anthropic.
  return rules.find(
    ([, , providerPattern, modelPattern]) =>
      providerPattern.test(providerName ?? '') || modelPattern?.test(model ?? ''),
  );
}

interface ProviderBrandIconProps {
  provider?: string | null;
  modelId?: string | null;
  className?: string;
}

/** The sign of a model's maker, in the colour of the text. */
export function ProviderBrandIcon({ provider, modelId, className }: ProviderBrandIconProps) {
  const rule = findModelBrand(provider ?? '', modelId ?? '');
  if (!rule)
    return <Bot aria-hidden className={mergeClasses('size-icon-xs shrink-0 text-primary', className)} />;
  const [brand, glyph] = rule;
  return (
    <BrandSvg data-brand={brand} className={mergeClasses('size-icon-xs', className)}>
      {brandGlyphs[glyph]}
    </BrandSvg>
  );
}
