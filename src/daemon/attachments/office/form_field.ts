import { isOn } from './read_xml';

/** A tick or a list of an older Word form: what was chosen in it stands nowhere in the text. */
export class FormField {
  private readonly entries: string[] = [];
  private readonly values = new Map<string, string>();

  note(name: string, value = 'on'): void {
    if (name === 'listEntry') this.entries.push(value);
    else this.values.set(name, value);
  }

  /** As it is shown. Fields that are written into have their words in the text. */
  show(): string {
    const { values, entries } = this;
    if (values.has('checkBox')) return isOn(values.get('checked') ?? values.get('default')) ? '[x]' : '[ ]';
    return entries[Number(values.get('result') ?? values.get('default') ?? 0)] ?? '';
  }
}
