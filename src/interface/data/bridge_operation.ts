import type { bridgeTable } from '../../shared/api/bridge/bridge_table';
import type { AnswerOf, ArgumentsOf, PushedValueOf } from '../../shared/api/bridge/table_entry';
import { Failure, hostFailures } from '../../shared/api/failure';
import { type BilingualText, inLocale } from '../texts/bilingual_text';
import { getBridge } from './bridge_access';
import { answerShapes, pushShapes } from './shapes/answer_shapes';

type Table = typeof bridgeTable;
type NamesOfKind<Kind> = {
  [Name in keyof Table]: Table[Name] extends { kind: Kind } ? Name : never;
}[keyof Table];
type Request<Name extends keyof Table> = (
  ...values: ArgumentsOf<Table[Name]>
) => Promise<AnswerOf<Table[Name]>>;
type Requests = { [Name in NamesOfKind<'request'>]: Request<Name> };
type Listeners = {
  [Name in NamesOfKind<'listener'>]: (callback: (value: PushedValueOf<Table[Name]>) => void) => () => void;
};

/** The stand-in for an operation in a page without the bridge or the member: it answers by itself or throws. */
type WithoutMember<Answer> = (member: string) => Answer;

const withoutBridge = (message: string) => new Failure(message, { code: hostFailures.noBridge });

export function refusal(text: string | BilingualText): WithoutMember<never> {
  return () => {
    throw withoutBridge(typeof text === 'string' ? text : inLocale(text));
  };
}

export const bridgeUnavailable = refusal('Desktop bridge is unavailable.');
/** Sessions, chats and queues have always refused in these words. */
export const bridgeNotAvailable = refusal('Desktop bridge is not available');
export const memberUnavailable: WithoutMember<never> = (member) => {
  throw withoutBridge(`Desktop bridge ${member} is unavailable.`);
};
export const notAvailableFor: WithoutMember<never> = (member) => {
  throw withoutBridge(`Desktop bridge is not available for ${member}`);
};

/** The request member as the bridge has it at this moment. */
export function findRequest<Name extends keyof Requests>(name: Name): Request<Name> | undefined {
  const requests: Partial<Requests> = getBridge() ?? {};
  const ask: Request<Name> | undefined = requests[name];
  const shape = answerShapes[name];
  if (!ask || !shape) return ask;
  return async (...values) => {
    const answer = await ask(...values);
    return shape(answer) ?? answer;
  };
}

/** The same for operations that cannot do without it. */
export function requireRequest<Name extends keyof Requests>(
  name: Name,
  withoutMember: WithoutMember<never> = bridgeUnavailable,
): Request<Name> {
  return findRequest(name) ?? withoutMember(name);
}

/** An operation that hands its arguments to the member of its name. */
export function requestOperation<Name extends keyof Requests, Answer = never>(
  name: Name,
  withoutMember: WithoutMember<Answer>,
): (...values: ArgumentsOf<Table[Name]>) => Promise<AnswerOf<Table[Name]> | Answer> {
  return async (...values) => {
    const member = findRequest(name);
    return member ? member(...values) : withoutMember(name);
  };
}

/** An operation that registers a listener; in a page without the bridge nobody ever calls it. */
export function listenerOperation<Name extends keyof Listeners>(
  name: Name,
): (callback: (value: PushedValueOf<Table[Name]>) => void) => () => void {
  return (callback) => {
    const listeners: Partial<Listeners> = getBridge() ?? {};
    const shape = pushShapes[name];
    return listeners[name]?.((value) => callback(shape?.(value) ?? value)) ?? (() => {});
  };
}
