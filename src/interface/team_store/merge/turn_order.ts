interface TurnOrdinal {
  prefix: string;
  value: number;
}

const hexRun = /[0-9a-f]{12,}/gi;

/** What a turn's id says of its place; random ids say nothing. */
function parseTurnOrdinal(turnId: string): TurnOrdinal | null {
  const isRandom = (turnId.match(hexRun) ?? []).some((run) => /[a-f]/i.test(run));
  const [, prefix = '', digits] = (!isRandom && /^(.*?)(\d+)$/s.exec(turnId)) || [];
  const value = Number(digits);
  return digits !== undefined && Number.isSafeInteger(value) ? { prefix, value } : null;
}

/** Above 0 when the first turn is the newer one; null when the ids don't tell. */
function compareTurns(turnId: string, otherId: string): number | null {
  const turn = parseTurnOrdinal(turnId);
  const other = parseTurnOrdinal(otherId);
  return turn && other && turn.prefix === other.prefix ? turn.value - other.value : null;
}

export const isNewerTurn = (turnId: string, otherId: string): boolean =>
  (compareTurns(turnId, otherId) ?? 0) > 0;

export const isOlderTurn = (turnId: string, otherId: string): boolean =>
  (compareTurns(turnId, otherId) ?? 0) < 0;

/** Also true where the ids don't tell. */
export const mayBeNewerTurn = (turnId: string, otherId: string): boolean =>
  turnId !== '' && turnId !== otherId && (compareTurns(turnId, otherId) ?? 1) > 0;
