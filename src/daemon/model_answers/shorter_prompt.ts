import type { ModelMessage } from 'ai';
import { contextLimitIn, minuteLimitIn } from '../model_client/model_failure';
import type { ServiceRefusal } from '../model_client/model_request';
import { listHeavyDocuments, withoutDocuments } from './document_parts';
import { hasPictures, isAboutPictures } from './pictures';
import { countPrompt, type Prompt, type Question } from './question';

/** Nothing is left of a conversation that is cut to less. */
const FEWEST_TOKENS = 10;
/** Every model has room for so much text. */
const SHORT_TOKENS = 2048;
/** A text that fills no more of a model's room wasn't too long for it by itself. */
const SHORT_SHARE = 0.75;

/** Gives a service that has no room for a question ever less of it: documents as their text, then smaller parts. */
export class ShorterPrompt {
  /** The smallest request that there was no room for. */
  refusedTokens = Number.POSITIVE_INFINITY;
  private part: Prompt;
  private most = Number.POSITIVE_INFINITY;

  /** `heavyDocuments` are the ids of those that were too much for the service before. */
  constructor(
    private readonly question: Question,
    private readonly heavyDocuments: Set<string>,
  ) {
    this.part = question;
  }

  get prompt(): Prompt {
    const messages = withoutDocuments(this.part.messages, (id) => this.heavyDocuments.has(id));
    return { ...this.part, messages };
  }

  /** Whether the text can't have been too much, so that it was the pictures. The limit is infinite where none was told. */
  isShortFor(limit: number): boolean {
    const short = limit === Number.POSITIVE_INFINITY ? SHORT_TOKENS : limit * SHORT_SHARE;
    return countPrompt(this.part) < short;
  }

  /** Goes on to less after a refusal of what was sent; answers whether there is any. */
  goOn({ status, detail }: ServiceRefusal, sent: readonly ModelMessage[]): boolean {
    const documents = listHeavyDocuments(sent);
    for (const { id } of documents) this.heavyDocuments.add(id);
    if (documents.length > 0) return true;
    const refused = countPrompt(this.part);
    const limit = contextLimitIn(detail) ?? minuteLimitIn(detail) ?? Number.POSITIVE_INFINITY;
    if (!hasPictures(sent)) this.refusedTokens = Math.min(this.refusedTokens, limit, refused);
    else if (isAboutPictures(status, detail) || this.isShortFor(limit)) return false;
    this.most = Math.min(this.most, limit < refused ? limit * 1.5 : refused);
    while (countPrompt(this.part) >= refused && this.most > FEWEST_TOKENS) {
      this.most /= 2;
      this.part = this.question.shorten(this.most);
    }
    return countPrompt(this.part) < refused;
  }
}
