/**
 * Sorts free-form names into fixed sets: providerBrandOf gives the brand of a provider,
 * classifyModelCategory the family of a model. Both walk ordered pattern tables and take the first
 * hit, so moving a row can change results. A brand given explicitly is resolved by alias or exact
 * name before the looser name patterns are tried. Input that fits nothing ends as "fallback" or
 * "other".
 */
const KNOWN_PROVIDER_BRANDS = [
  'vudezi',
  'cliproxyapi',
  'newapi',
  'sub2api',
  'runninghub',
  'yir',
  'openai',
  'codex',
  'anthropic',
  'google',
  'deepseek',
  'xai',
  'minimax',
  'ollama',
  'openrouter',
  'siliconflow',
  'dravent-allinone',
  'antigravity',
  'feishu',
  'zuli',
  'custom',
] as const;

export type ProviderBrand = (typeof KNOWN_PROVIDER_BRANDS)[number] | 'fallback';

/** The brands that a user can give to a provider. */
export const PROVIDER_CATALOG: readonly { id: ProviderBrand; label: string }[] = [
  { id: 'vudezi', label: 'Vudezi' },
  { id: 'cliproxyapi', label: 'CLIProxyAPI' },
  { id: 'newapi', label: 'New API' },
  { id: 'sub2api', label: 'Sub2API' },
  { id: 'openai', label: 'OpenAI' },
  { id: 'codex', label: 'Codex' },
  { id: 'anthropic', label: 'Anthropic' },
  { id: 'google', label: 'Gemini' },
  { id: 'deepseek', label: 'DeepSeek' },
  { id: 'openrouter', label: 'OpenRouter' },
  { id: 'siliconflow', label: 'SiliconFlow' },
  { id: 'xai', label: 'xAI' },
  { id: 'minimax', label: 'MiniMax' },
  { id: 'ollama', label: 'Ollama' },
  { id: 'dravent-allinone', label: 'Dravent All-in-One' },
];

type BrandRule = readonly [brand: ProviderBrand, pattern: RegExp];

/** How the brand itself may be written; whole names come before parts of names. */
const aliases: readonly BrandRule[] = [
  ['feishu', /^(?:lark|@dravent\.feishu|@tessarin\.feishu)$/],
  ['zuli', /^(?:brq-zuli|@dravent\.zuli|@brq\.zuli|fernhollow)$/],
  ['cliproxyapi', /^(?:cpa|cliproxy)$/],
  ['newapi', /^new-api$/],
  ['codex', /^openai-codex$/],
  ['siliconflow', /^silicon-flow$/],
  ['runninghub', /runninghub/],
  ['dravent-allinone', /dravent|dravo|allinone/],
];

/** The brands by the names of a provider and its models; the first match counts. */
const nameRules: readonly BrandRule[] = [
  ['runninghub', /runninghub/],
  ['yir', /(?:^|[ /_@-])yir(?:$|[ /_@.-])/],
  ['cliproxyapi', /cpa|cliproxy/],
  ['newapi', /new-?api/],
  ['sub2api', /sub2api/],
  ['feishu', /feishu|lark|飞书/],
  ['zuli', /@dravent\.zuli|@brq\.zuli|fernhollow|(?:^|[ /_@.:-])zuli(?:$|[ /_@.:-])/],
  ['openai', /openai|chatgpt|(?:^|[ /])(?:gpt|o1|o3|o4)/],
  ['openrouter', /openrouter/],
  ['siliconflow', /silicon-?flow/],
  ['dravent-allinone', /dravent|dravo|allinone/],
  ['codex', /codex/],
  ['anthropic', /anthropic|claude/],
  ['deepseek', /deepseek/],
  ['antigravity', /antigravity/],
  ['google', /google|gemini/],
  ['minimax', /minimax|abab/],
  ['ollama', /ollama/],
  ['xai', /xai|grok/],
  ['custom', /custom/],
];

/**
 * A miss gives undefined, which lets the caller chain its next attempt with ??. The patterns carry
 * no g flag, so test keeps no position between calls.
 */
const matchRule = (rules: readonly BrandRule[], text: string) =>
  rules.find(([, pattern]) => pattern.test(text))?.[0];

export interface ProviderNames {
  /** Chosen by the user, or told by the provider's driver. */
  brand?: string | null;
  provider?: string | null;
  id?: string | null;
}

export function providerBrandOf({ brand, provider, id }: ProviderNames): ProviderBrand {
  const chosen = brand?.trim().toLowerCase() ?? '';
  // Aliases see the brand text alone. "openai-codex" becomes codex here; left to nameRules, it
  // would hit the openai row first.
  const alias = matchRule(aliases, chosen) ?? KNOWN_PROVIDER_BRANDS.find((known) => known === chosen);
  if (alias) return alias;
  // The spaces keep neighbouring fields apart, so "x" followed by "ai" does not read as "xai", and
  // they count as word borders for patterns such as the one for yir.
  const names = `${brand ?? ''} ${provider ?? ''} ${id ?? ''}`.trim().toLowerCase();
  return matchRule(nameRules, names) ?? 'fallback';
}

export type ModelFamily =
  'openai' | 'anthropic' | 'google' | 'xai' | 'deepseek' | 'minimax' | 'group' | 'other';

/**
 * The group row stands first so that "group: gpt and claude" is not taken for openai. The \b
 * borders let "o3-mini" match but not "foo3".
 */
const familyRules: readonly (readonly [ModelFamily, RegExp])[] = [
  ['group', /模型组|group:/],
  ['openai', /openai|gpt|\bo[134]\b/],
  ['anthropic', /anthropic|claude/],
  ['google', /google|gemini/],
  ['xai', /xai|grok/],
  ['deepseek', /deepseek/],
  ['minimax', /minimax|abab/],
];

interface NamedModel {
  id?: string;
  label?: string;
  displayName?: string;
  category?: string;
}

export function classifyModelCategory({
  id = '',
  label = '',
  displayName = '',
  category,
}: NamedModel): ModelFamily {
  // A declared group wins over whatever the names say. Any other category is ignored, and the
  // names decide.
  if (category?.toLowerCase() === 'group') return 'group';
  const names = `${displayName} ${label} ${id}`.toLowerCase();
  return familyRules.find(([, pattern]) => pattern.test(names))?.[0] ?? 'other';
}
