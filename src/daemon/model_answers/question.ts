import type { ServiceCall } from '../chat/turn';
import type { ModelRequest } from '../model_client/model_request';
import { countTold } from '../models/context_usage';
import { countTokens } from './conversation';
import type { Picture } from './pictures';

/** What a model is to read. */
export type Reading = Pick<ModelRequest, 'instructions' | 'messages' | 'functions'>;

export interface Question extends Reading, Pick<ModelRequest, 'signal'> {
  /** No other model or account may answer. */
  isLast: boolean;
  /** Its service is asked with less of it where it refuses this. */
  hasLess: boolean;
  /** The same in about so many tokens, for a service that had no room for all of it. */
  shorten: (mostTokens: number) => Reading;
  /** Tells the user, before the answer begins, why the service won't take a picture; null when it has got a smaller one. */
  tellOfPicture?: (picture: Picture, reason: string | null) => Promise<void>;
  /** Learns of each call that a model has worked on, and of the refusal where none has. */
  count: (call: ServiceCall) => void;
}

export const countReading = ({ messages, ...told }: Reading): number =>
  countTokens(messages) + countTold(told);
