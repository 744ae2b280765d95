/*
 * Draws the sign of a provider or of a category of models. ProviderIcon gets a brand from
 * providerBrandOf and tries three looks in turn: a tile with its own background, a letter in a
 * frame, then a coloured glyph with a muted fallback. ProviderCategoryIcon draws "all" and "group"
 * itself and hands every other name to ProviderIcon.
 */
import { mergeClasses } from '../design/merge_classes';
import { BrandSvg, brandGlyphs, brandTiles } from './brand_glyphs';
import { type ProviderBrand, type ProviderNames, providerBrandOf } from './provider_brands';

type Glyph = keyof typeof brandGlyphs;

/** Brands that are drawn with a glyph, each in its colour; a dark one takes the colour of the text. */
const colouredGlyphs: Readonly<Partial<Record<ProviderBrand, readonly [glyph: Glyph, color?: string]>>> = {
  vudezi: ['vudezi'],
  openai: ['openai', '#10a37f'],
  codex: ['openai', '#10a37f'],
  custom: ['openai', '#10a37f'],
  openrouter: ['openrouter', '#94A3B8'],
  anthropic: ['anthropic', '#d97706'],
  deepseek: ['deepseek', '#0066ff'],
  antigravity: ['google', '#4285f4'],
  google: ['google', '#8e75b2'],
  minimax: ['minimax', '#f43f5e'],
  ollama: ['ollama'],
  xai: ['xai'],
};

const letters: Readonly<Partial<Record<ProviderBrand, string>>> = {
  'dravent-allinone': 'D',
  siliconflow: 'S',
};

/**
 * Only own keys count, so names inherited from Object.prototype cannot pass. The type guard lets
 * brandTiles[brand] be read below without a cast.
 */
const isTile = (brand: ProviderBrand): brand is keyof typeof brandTiles => Object.hasOwn(brandTiles, brand);

/** The sign of a provider, as its names suggest. */
export function ProviderIcon({ className, ...names }: ProviderNames & { className?: string }) {
  const brand = providerBrandOf(names);
  if (isTile(brand)) {
    const { background, glyph } = brandTiles[brand];
    return (
      <BrandSvg data-brand={brand} className={mergeClasses('rounded-sm', className)} style={{ background }}>
        {glyph}
      </BrandSvg>
    );
  }
  const letter = letters[brand];
  if (letter) {
    return (
      <BrandSvg data-brand={brand} className={mergeClasses('text-foreground', className)}>
        <rect x="2" y="2" width="20" height="20" rx="5" fill="none" stroke="currentColor" strokeWidth="2" />
        <text x="12" y="16.6" textAnchor="middle" fontSize="13" fontWeight="700">
          {letter}
        </text>
      </BrandSvg>
    );
  }
  // An entry without a colour, such as ollama, leaves the style's colour undefined, so the
  // text-foreground class decides. A brand with no tile, letter or entry gets the fallback glyph.
  const [glyph, color] = colouredGlyphs[brand] ?? ['fallback', 'var(--muted-foreground)'];
  return (
    <BrandSvg data-brand={brand} className={mergeClasses('text-foreground', className)} style={{ color }}>
      {brandGlyphs[glyph]}
    </BrandSvg>
  );
}

interface ProviderCategoryIconProps {
  /** A family of models, "all", "group" or the name of a provider. */
  provider: string;
  className?: string;
}

export function ProviderCategoryIcon({ provider, className }: ProviderCategoryIconProps) {
  if (provider === 'all') {
    // Each role is both the React key and the name of the CSS variable for the fill, so no role
    // may appear twice.
    const squares = [
      [3, 3, 'success'],
      [13, 3, 'warning'],
      [3, 13, 'info'],
      [13, 13, 'primary'],
    ] as const;
    return (
      <BrandSvg data-brand="all" className={className}>
        {squares.map(([x, y, role]) => (
          <rect key={role} x={x} y={y} width="8" height="8" rx="2" fill={`var(--${role})`} />
        ))}
      </BrandSvg>
    );
  }
  if (provider === 'group') {
    return (
      <BrandSvg data-brand="group" className={className}>
        <path d="m12 12 9 4.5-9 4.5-9-4.5z" fill="var(--accent-border)" />
        <path d="m12 3 9 5-9 5-9-5z" fill="var(--primary)" />
      </BrandSvg>
    );
  }
  // A family name is resolved like the name of a provider: "anthropic" meets its own brand, while
  // "other" fits no pattern and becomes "fallback".
  return <ProviderIcon provider={provider} className={className} />;
}
