import type { JsonRecord } from '../../shared/api/json_record';
import type { Wording } from '../common/language';
import type { FunctionOffer } from '../model_client/model_request';
import type { SessionRecord } from '../sessions/session_records';

/** Something that a model may have the daemon do; the user sees each call as a tool's. `Parts` is what it needs of the daemon. */
export interface ModelFunction<Parts> extends FunctionOffer {
  /** The tool's name, which clients know; services take no dots in that of a function. */
  toolName: string;
  /** Whether the models that answer in this session are told of it. */
  isOffered: (daemon: Parts, session: SessionRecord) => boolean;
  /** Puts what the model has written into the form that clients know; refuses what makes no sense. */
  readInput?: (daemon: Parts, session: SessionRecord, input: JsonRecord) => JsonRecord;
  /** Why the user has to agree first; without a reason nobody is asked. Refuses what isn't possible anyway. */
  reasonToAsk?: (daemon: Parts, session: SessionRecord, input: JsonRecord) => Wording;
  /** Several calls in one answer run side by side, while others wait for each other. */
  runsBesideOthers?: true;
  /** The answer goes to the model; so do the words of a `Refusal`. */
  run: (
    daemon: Parts,
    session: SessionRecord,
    input: JsonRecord,
    signal: AbortSignal,
  ) => string | JsonRecord | Promise<string | JsonRecord>;
}
