/** The windows assumed for families of models; the first that fits holds. */
const windowRules: readonly (readonly [ids: RegExp, tokens: number])[] = [
  [/gemini/i, 1_000_000],
  [/claude|sonnet|opus|haiku|gpt-5|gpt5|qvr-fast/i, 200_000],
  [/gpt-4o/i, 128_000],
  [/gpt-4\.1|1m|qvr-slow/i, 1_000_000],
  [/glm|kimi|deepseek|qwen|mini|flash/i, 128_000],
];

export function contextWindowForModel(modelId: string): number | undefined {
  return windowRules.find(([ids]) => ids.test(modelId))?.[1];
}

/** Models of one window size count as one family. */
export function countContextModelFamilies(modelIds: readonly string[]): number {
  const known = modelIds.filter((id) => id.trim() !== '');
  return new Set(known.map((id) => contextWindowForModel(id) ?? id.toLowerCase())).size;
}

/** The window of the chosen model, else the one that all models share. */
export function resolveContextWindow(
  chosenModelId: string | undefined,
  modelIds: readonly string[],
): number | undefined {
  const chosen = chosenModelId && contextWindowForModel(chosenModelId);
  if (chosen) return chosen;
  const windows = new Set(modelIds.map(contextWindowForModel));
  const [window] = windows;
  return windows.size === 1 ? window : undefined;
}
