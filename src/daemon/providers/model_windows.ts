import { HOUR_MS, MINUTE_MS } from '../../shared/durations';
import { type CatalogModel, nameOfModel } from './scripted_models';

/** No more than this part of the window is kept free for the answer. */
const OUTPUT_SHARE = 0.25;

/** Whoever runs a model may have given it other room by then. */
const SIZE_HOLDS_MS = HOUR_MS;
/** A conversation has grown by so much with the next question. */
const ABOUT_AS_MUCH = 1.1;

/** How much of a window is for the conversation and how much of it is kept free for the answer. */
export const shareWindow = (maxContextTokens: number, mostOutputTokens: number) => ({
  maxContextTokens,
  maxOutputTokens: Math.min(mostOutputTokens, Math.floor(maxContextTokens * OUTPUT_SHARE)),
});

type ModelName = Pick<CatalogModel, 'providerInstanceId' | 'modelId'>;

interface RefusedSize {
  /** The size of a request that was too long for the model. */
  tokens: number;
  at: number;
  /** The size that the service had told by then. */
  told: number | undefined;
}

/** How much room models have, as far as their services have told or shown since the daemon began. */
export class ModelWindows {
  private readonly toldSizes = new Map<string, number>();
  private readonly refusedSizes = new Map<string, RefusedSize>();
  /** Requests that services found too long for the minute, as long as they have answered none of that size. */
  private readonly fullMinutes = new Map<string, { tokens: number; at: number }>();
  /** The longest requests that services have answered. */
  private readonly longestAnswered = new Map<string, { tokens: number; at: number }>();

  /** `getUsual` is what the user takes for the size of a model whose service doesn't tell; null leaves it to a guess. */
  constructor(
    private readonly getUsual: (guess: 'nearby' | 'remote') => number | null = () => null,
    private readonly now: () => number = () => performance.now(),
  ) {}

  fit(model: CatalogModel): CatalogModel {
    const key = nameOfModel(model);
    const told = this.toldSizes.get(key);
    const refused = this.refusedTokens(key);
    const { windowGuess, ...known } = model;
    const usual = (windowGuess && this.getUsual(windowGuess)) ?? model.maxContextTokens;
    const window = Math.min(told ?? usual, refused);
    const isGuessed = told === undefined && refused === Number.POSITIVE_INFINITY;
    return {
      ...(isGuessed ? model : known),
      ...(window !== model.maxContextTokens && shareWindow(window, model.maxOutputTokens)),
    };
  }

  /** The size that the service has told of the model as it runs. */
  toldSize(model: ModelName): number | undefined {
    return this.toldSizes.get(nameOfModel(model));
  }

  noteTold(model: ModelName, tokens: number): void {
    const key = nameOfModel(model);
    const refusal = this.refusedSizes.get(key);
    // Many services tell what a model could take, and refuse at what it has been loaded with.
    if (refusal && tokens > (refusal.told ?? refusal.tokens)) this.refusedSizes.delete(key);
    this.toldSizes.set(key, tokens);
  }

  noteRefused(model: ModelName, tokens: number): void {
    const key = nameOfModel(model);
    const least = Math.min(tokens, this.refusedTokens(key));
    this.refusedSizes.set(key, { tokens: least, at: this.now(), told: this.toldSizes.get(key) });
  }

  /** Whether a request that is too much for this minute was so in an earlier one, and would be in any. */
  fillsEveryMinute(model: ModelName, tokens: number): boolean {
    const key = nameOfModel(model);
    if (this.hasAnswered(model, tokens)) return false;
    const first = this.fullMinutes.get(key);
    if (first && first.tokens <= tokens) return this.now() - first.at > MINUTE_MS;
    this.fullMinutes.set(key, { tokens, at: this.now() });
    return false;
  }

  noteAnswered(model: ModelName, tokens: number): void {
    const key = nameOfModel(model);
    if (tokens >= (this.fullMinutes.get(key)?.tokens ?? 0)) this.fullMinutes.delete(key);
    const longest = this.longestAnswered.get(key)?.tokens ?? 0;
    if (tokens >= longest || !this.hasAnswered(model, tokens))
      this.longestAnswered.set(key, { tokens, at: this.now() });
  }

  /** Whether the model has lately answered about as much, so that a full minute says nothing of the size. */
  hasAnswered(model: ModelName, tokens: number): boolean {
    const longest = this.longestAnswered.get(nameOfModel(model));
    if (!longest || this.now() - longest.at >= SIZE_HOLDS_MS) return false;
    return tokens <= longest.tokens * ABOUT_AS_MUCH;
  }

  private refusedTokens(key: string): number {
    const refusal = this.refusedSizes.get(key);
    const holds = refusal !== undefined && this.now() - refusal.at < SIZE_HOLDS_MS;
    return holds ? refusal.tokens : Number.POSITIVE_INFINITY;
  }
}
