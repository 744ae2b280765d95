/** In what the kinds of conversation differ while they follow a turn. */
export interface ConversationRules {
  /**
   * A steer closes the answer so far, and the answer goes on below it in a further message. Either that one keeps the
   * answer's id and the closed one gets another, or the other way round.
   */
  answerKeepsId: boolean;
  /** Members at work in the turn speak in messages of their own; elsewhere only the agent hears them. */
  showsMembers: boolean;
  /** The result of a call that the stream has never told of stands by itself; elsewhere the history brings both. */
  showsLooseResults: boolean;
  /** A stream that ends before its turn has told of its end counts as broken off. */
  needsTurnEnd: boolean;
  /** The answer's text when a stream fails without a reason. */
  unnamedFailure: string;
}

/** A chat with the assistant or with an agent, in which the request names its answer. */
export const sessionChatRules: ConversationRules = {
  answerKeepsId: true,
  showsMembers: false,
  showsLooseResults: true,
  needsTurnEnd: false,
  unnamedFailure: 'Assistant stream error',
};

/** The conversation of a project group. */
export const groupChatRules: ConversationRules = {
  answerKeepsId: false,
  showsMembers: true,
  showsLooseResults: false,
  needsTurnEnd: true,
  unnamedFailure: '',
};
