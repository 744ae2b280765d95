import { lowered } from '../../shared/api/json_value';
import type { ModelCategory } from '../../shared/api/model_records';

export interface CategorizedModel {
  modelId: string;
  category?: string;
  wireProtocol?: string;
  modalities?: { output?: readonly string[] };
}

type CategoryRule = readonly [category: ModelCategory, pattern: RegExp];

const DECLARED: ReadonlyMap<string, ModelCategory> = new Map([
  ['image', 'image'],
  ['video', 'video'],
  ['audio', 'audio'],
  ['speech', 'audio'],
  ['tts', 'audio'],
  ['music', 'music'],
  ['search', 'search'],
  ['decision', 'decision'],
  ['judge', 'decision'],
  ['evaluator', 'decision'],
  ['zarv', 'decision'],
]);

const OUTPUTS: readonly (readonly [ModelCategory, readonly string[]])[] = [
  ['video', ['video']],
  ['audio', ['audio', 'speech', 'tts']],
  ['image', ['image']],
  ['music', ['music']],
];

/** Signs in a model's id; the first that is found counts. */
const ID_SIGNS: readonly CategoryRule[] = [
  ['decision', /zarv|pellmora/],
  ['audio', /tts|voice|speech|elevenlabs\/|sound-effect|text-to-dialogue/],
  ['video', /video|minimax-h3|t2v|i2v|seedance|aleph|sora|veo|kling|runway/],
  ['video', /(?:^|[-_/.])h3(?:$|[-_/.])/],
  ['video', /(?:^|[-_/.])wan[\d\-_/.]/],
  ['image', /dall-e|dalle|imagen|flux|stable-diffusion|flash-image|imagine-image|ideogram|nano-banana/],
  ['image', /text-to-image|image-to-image|(?:^|[-_/.])image(?:$|[._-])/],
  ['image', /(?:^|[-_/.])sd(?:xl)?(?:$|[-_/.\d])/],
  ['music', /music|suno|(?:^|[-_/.])udio(?:$|[-_/.\d])/],
  ['decision', /judge|eval|critic/],
];

/** The category of a model. A declared "text" is not believed: many services declare everything so. */
export function inferModelCategory({
  modelId,
  category,
  wireProtocol,
  modalities,
}: CategorizedModel): ModelCategory {
  const declared = DECLARED.get(lowered(category));
  if (declared) return declared;
  if (lowered(wireProtocol) === 'pellmora') return 'decision';
  const outputs = (modalities?.output ?? []).map((output) => output.toLowerCase());
  const byOutput = OUTPUTS.find(([, words]) => words.some((word) => outputs.includes(word)));
  if (byOutput) return byOutput[0];
  const id = lowered(modelId);
  return ID_SIGNS.find(([, pattern]) => pattern.test(id))?.[0] ?? 'text';
}

/** A declared category as it stands; anything unknown is text. */
export const normalizeModelCategory = (category: string): ModelCategory =>
  DECLARED.get(lowered(category)) ?? 'text';

const MEDIA: readonly string[] = ['image', 'audio', 'video', 'music'] satisfies ModelCategory[];

/** The one kind of media that a driver makes, when it makes no text and no other kind. */
export function singleMediaCategory(capabilities: readonly string[] = []): string | undefined {
  const normalized = capabilities.map(lowered);
  const media = normalized.filter((capability) => MEDIA.includes(capability));
  return media.length === 1 && !normalized.includes('text') ? media[0] : undefined;
}
