import { countReading, type Question, type Reading } from './question';

/** Nothing is left of a conversation that is cut to less. */
const FEWEST_TOKENS = 10;
/** Every model has room for so much text. */
const SHORT_TOKENS = 2048;
/** A text that fills no more of a model's room wasn't too long for it by itself. */
const SHORT_SHARE = 0.75;

/** Gives a service that has no room for a question ever smaller parts of it. */
export class ShorterReading {
  reading: Reading;
  private most = Number.POSITIVE_INFINITY;

  constructor(private readonly question: Question) {
    this.reading = question;
  }

  /** Whether the text can't have been too much, so that it was the pictures. The limit is infinite where none was told. */
  isShortFor(limit: number): boolean {
    const short = limit === Number.POSITIVE_INFINITY ? SHORT_TOKENS : limit * SHORT_SHARE;
    return countReading(this.reading) < short;
  }

  /** Goes on to a smaller part after a refusal; answers whether there is one. */
  shorten(limit: number): boolean {
    const refused = countReading(this.reading);
    this.most = Math.min(this.most, limit < refused ? limit * 1.5 : refused);
    while (countReading(this.reading) >= refused && this.most > FEWEST_TOKENS) {
      this.most /= 2;
      this.reading = this.question.shorten(this.most);
    }
    return countReading(this.reading) < refused;
  }
}
