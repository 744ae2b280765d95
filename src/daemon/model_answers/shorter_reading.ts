import { countReading, type Question, type Reading } from './question';

/** Nothing is left of a conversation that is cut to less. */
const FEWEST_TOKENS = 10;

/** Gives a service that has no room for a question ever smaller parts of it. */
export class ShorterReading {
  reading: Reading;
  private most = Number.POSITIVE_INFINITY;

  constructor(private readonly question: Question) {
    this.reading = question;
  }

  /** Goes on to a smaller part after a refusal, which may have told the service's limit; answers whether there is one. */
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
