import type { JsonRecord } from '../../shared/api/json_record';
import type { Wording } from '../common/language';
import type { FunctionOffer } from '../model_client/model_request';
import type { SessionRecord } from '../sessions/session_records';

type Answer = string | JsonRecord | Promise<string | JsonRecord>;

/** Things that outlive their conversation: who an agent is, what it remembers, and what programs start or obey. */
export type Lasting = 'profile' | 'memory' | 'program';

/** An action to which the user has to agree before it is taken. */
export interface Proposal {
  reason: Wording;
  lasts?: Lasting;
  /** The action's effect, for whoever draws the question; worked out only when the user is asked. */
  describe?: () => JsonRecord;
  /** Does what the user has seen, or refuses when that isn't possible any more. */
  run: () => Answer;
}

/** A change of what tells the agent what to do in later conversations. */
interface LastingChange<Parts> {
  kind: Lasting;
  /** For the user, where he is asked. */
  reason: Wording;
  /** The user's word for the thing that is changed. */
  name: Wording;
  compare: (
    daemon: Parts,
    session: SessionRecord,
    input: JsonRecord,
  ) => readonly [before: string, after: string];
}

/** Of what the instructions of a model had no room for all, so that it can look up the rest. */
export type LeftOut = ReadonlySet<'profile' | 'memories' | 'group' | 'documents'>;

interface OfferedFunction<Parts> extends FunctionOffer {
  /** The tool's name, which clients know; services take no dots in that of a function. */
  toolName: string;
  /** Whether the models that answer in this session are told of it. */
  isOffered: (daemon: Parts, session: SessionRecord, leftOut: LeftOut) => boolean;
  /** To be awaited before anything else is asked of the function; refuses what isn't possible now. */
  getReady?: (daemon: Parts, session: SessionRecord) => Promise<void>;
  /** Puts what the model has written into the form that clients know; refuses what makes no sense. */
  readInput?: (daemon: Parts, session: SessionRecord, input: JsonRecord) => JsonRecord;
  /** Several calls in one answer run side by side, while others wait for each other. */
  runsBesideOthers?: true;
}

interface FreeFunction<Parts> extends OfferedFunction<Parts> {
  lasting?: LastingChange<Parts>;
  run: (daemon: Parts, session: SessionRecord, input: JsonRecord, signal: AbortSignal) => Answer;
}

interface AskingFunction<Parts> extends OfferedFunction<Parts> {
  /** Refuses what isn't possible anyway: nobody is asked about that. */
  propose: (daemon: Parts, session: SessionRecord, input: JsonRecord) => Proposal;
}

/**
 * Something that a model may have the daemon do; the user sees each call as a tool's. The answer goes to the model; so
 * do the words of a `Refusal`. `Parts` is what it needs of the daemon.
 */
export type ModelFunction<Parts> = FreeFunction<Parts> | AskingFunction<Parts>;
