/** The arguments of a member that forwards its one payload: none, an optional one or one. */
type ForwardedArguments<Payload> = [Payload] extends [void]
  ? []
  : undefined extends Payload
    ? [payload?: Payload]
    : [payload: Payload];

/**
 * A request's effect on what the application's windows show. `reads`: none. `announced`: a change that the other
 * windows hear of, by the daemon, the host or the page itself. `unannounced`: a change that nobody tells them, so the
 * page has them read again. `own`: a change to this window alone, or to none.
 */
export type Effect = 'reads' | 'announced' | 'unannounced' | 'own';

export interface RequestEntry<Arguments extends unknown[], Payload, Answer, HostAnswer = Answer> {
  readonly kind: 'request';
  readonly channel: string;
  readonly effect: Effect;
  /** Builds the payload where the member doesn't forward its only argument unchanged. */
  readonly pack: ((...values: Arguments) => Payload) | undefined;
  /** The daemon does the work, not the host itself. */
  readonly isDaemonServed?: true;
  /** Only for the compiler: never set. */
  readonly types?: { arguments: Arguments; payload: Payload; answer: Answer; hostAnswer: HostAnswer };
}

export interface MessageEntry {
  readonly kind: 'message';
  readonly channel: string;
}

export interface ListenerEntry<Value> {
  readonly kind: 'listener';
  readonly channel: string;
  /** Only for the compiler: never set. */
  readonly types?: { value: Value };
}

export type TableEntry = RequestEntry<never[], unknown, unknown> | MessageEntry | ListenerEntry<unknown>;

/** A member that sends its one argument unchanged. */
export function request<Payload, Answer>(
  channel: string,
  effect: Effect,
): RequestEntry<ForwardedArguments<Payload>, Payload, Answer> {
  return { kind: 'request', channel, effect, pack: undefined };
}

/**
 * A member whose answer the host hands on as the daemon gave it. Its type is what the daemon promises, so a
 * reader must expect every member of it that is marked optional to be absent.
 */
export function relayedRequest<Payload, Answer>(
  channel: string,
  effect: Effect,
): RequestEntry<ForwardedArguments<Payload>, Payload, Answer, unknown> {
  return { kind: 'request', channel, effect, pack: undefined };
}

/** A member that builds its payload from its arguments. */
export function packedRequest<Arguments extends unknown[], Payload, Answer>(
  channel: string,
  effect: Effect,
  pack: (...values: Arguments) => Payload,
): RequestEntry<Arguments, Payload, Answer> {
  return { kind: 'request', channel, effect, pack };
}

/** Marks a member whose duration tells of the daemon. */
export const byDaemon = <Entry extends object>(entry: Entry): Entry => ({ ...entry, isDaemonServed: true });

export function message(channel: string): MessageEntry {
  return { kind: 'message', channel };
}

export function listener<Value>(channel: string): ListenerEntry<Value> {
  return { kind: 'listener', channel };
}

export type ArgumentsOf<Entry> =
  Entry extends RequestEntry<infer Arguments, infer _Payload, infer _Answer, infer _HostAnswer>
    ? Arguments
    : never;
export type AnswerOf<Entry> =
  Entry extends RequestEntry<infer _Arguments, infer _Payload, infer Answer, infer _HostAnswer>
    ? Answer
    : never;
export type PushedValueOf<Entry> = Entry extends ListenerEntry<infer Value> ? Value : never;

/** The bridge member that an entry describes. */
type MemberOf<Entry> =
  Entry extends RequestEntry<infer Arguments, infer _Payload, infer Answer, infer _HostAnswer>
    ? (...values: Arguments) => Promise<Answer>
    : Entry extends MessageEntry
      ? () => void
      : Entry extends ListenerEntry<infer Value>
        ? (callback: (value: Value) => void) => () => void
        : never;

export type MembersOf<Table> = { [Name in keyof Table]: MemberOf<Table[Name]> };
