import type { MessagePart } from '../records/chat_message';

type NameIn<Part> = Part extends unknown ? keyof Part : never;
type ValueIn<Part, Name> = Part extends unknown ? (Name extends keyof Part ? Part[Name] : never) : never;

/** A part of whatever kind, for tests that tell of a whole conversation in short. */
export type AnyPart = { readonly [Name in NameIn<MessagePart>]?: ValueIn<MessagePart, Name> };
