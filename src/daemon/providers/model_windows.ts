import type { CatalogModel } from './scripted_models';

/** No more than this part of the window is kept free for the answer. */
const OUTPUT_SHARE = 0.25;

/** How much of a window is for the conversation and how much of it is kept free for the answer. */
export const shareWindow = (maxContextTokens: number, mostOutputTokens: number) => ({
  maxContextTokens,
  maxOutputTokens: Math.min(mostOutputTokens, Math.floor(maxContextTokens * OUTPUT_SHARE)),
});

type ModelName = Pick<CatalogModel, 'providerInstanceId' | 'modelId'>;

const keyOf = ({ providerInstanceId, modelId }: ModelName): string => `${providerInstanceId}/${modelId}`;

/** How much room models have, as far as their services have told or shown since the daemon began. */
export class ModelWindows {
  private readonly told = new Map<string, number>();
  /** The sizes of requests that were too long for their models. */
  private readonly refused = new Map<string, number>();

  fit(model: CatalogModel): CatalogModel {
    const key = keyOf(model);
    const told = this.told.get(key) ?? model.maxContextTokens;
    const window = Math.min(told, this.refused.get(key) ?? told);
    return window === model.maxContextTokens
      ? model
      : { ...model, ...shareWindow(window, model.maxOutputTokens) };
  }

  noteTold(model: ModelName, tokens: number): void {
    this.told.set(keyOf(model), tokens);
  }

  noteRefused(model: ModelName, tokens: number): void {
    this.refused.set(keyOf(model), tokens);
  }
}
