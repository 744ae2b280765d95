/** More at once would leave small models no room to think about it. */
const MOST_CHARACTERS = 16_000;

/** The lines that fit, and where to go on. */
export function cutLines(text: string, firstLine: number): string {
  const lines = text.split('\n');
  let room = MOST_CHARACTERS;
  const start = Math.max(0, firstLine - 1);
  const rest = lines.slice(start);
  const tooMuch = rest.findIndex((line, index) => {
    room -= line.length + 1;
    return room < 0 && index > 0;
  });
  const fitting = tooMuch < 0 ? rest : rest.slice(0, tooMuch);
  const shown = fitting.join('\n');
  const notes = [
    // A single line may be too long, too.
    shown.length > MOST_CHARACTERS &&
      `only the beginning of line ${start + 1}, which has ${shown.length} characters`,
    tooMuch > 0 && `${lines.length} lines; go on with firstLine ${start + tooMuch + 1}`,
  ].filter(Boolean);
  return shown.slice(0, MOST_CHARACTERS) + notes.map((note) => `\n[${note}]`).join('');
}

/** A member's answer, as the lead's model reads it. */
export function cutAnswer(text: string, name: string): string {
  if (text.length <= MOST_CHARACTERS) return text;
  const shown = text.slice(0, MOST_CHARACTERS);
  return `${shown}\n[${text.length} characters; the rest stands in the conversation of ${name}, who can write it to a file for you]`;
}
