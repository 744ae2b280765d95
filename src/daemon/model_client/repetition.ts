import { BrokenOff } from './broken_off';

/** In characters: nobody reads so much of the same. */
const MOST_REPEATED = 30_000;
/** To look for it takes longer than to write a word. */
const LOOK_PERIOD = 1000;

/** Ends the answer of a model that says the same again and again: small ones can go on like that for hours. */
export class Repetition {
  private latest = '';
  private unread = 0;

  read(text: string): void {
    this.latest = (this.latest + text).slice(-2 * MOST_REPEATED);
    this.unread += text.length;
    if (this.unread < LOOK_PERIOD || this.latest.length <= MOST_REPEATED) return;
    this.unread = 0;
    const start = this.latest.length - MOST_REPEATED;
    if (this.latest.lastIndexOf(this.latest.slice(start), start - 1) >= 0)
      throw new BrokenOff({ kind: 'endless' }, 'The answer repeats itself.');
  }
}
