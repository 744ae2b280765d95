import type { ServiceCall } from '../chat/turn';
import type { ModelRequest } from '../model_client/model_request';
import { countPrefix } from '../models/context_usage';
import { countTokens } from './conversation';
import type { Picture } from './pictures';

/** All that a model reads before it answers. */
export type Prompt = Pick<ModelRequest, 'instructions' | 'messages' | 'functions'>;

export interface Question extends Prompt, Pick<ModelRequest, 'signal'> {
  /** No other model may answer. */
  isLast: boolean;
  /** Another account may, where this one is turned down. */
  hasNextAccount?: boolean;
  /** The same in about so many tokens, for a service that had no room for all of it. */
  shorten: (mostTokens: number) => Prompt;
  /** Tells the user, before the answer begins, why the service won't take a picture; null when it has got a smaller one. */
  tellOfPicture?: (picture: Picture, reason: string | null) => Promise<void>;
  /** Tells the user, before the answer begins, what a model doesn't get of a document. */
  tellOfDocument?: (document: { id: string; name: string; lack: string }) => Promise<void>;
  /** Learns of each call that a model has worked on, and of the refusal where none has. */
  count: (call: ServiceCall) => void;
}

export const countPrompt = ({ messages, ...prefix }: Prompt): number =>
  countTokens(messages) + countPrefix(prefix);
