import axe from 'axe-core';

/** Accessibility problems of the page, once nothing on it fades or moves any more. */
export async function findAccessProblems(place: Element): Promise<axe.Result[]> {
  const passing = document
    .getAnimations()
    .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY);
  await Promise.allSettled(passing.map(({ finished }) => finished));
  return (await axe.run(place, { runOnly: ['wcag2a', 'wcag2aa'] })).violations;
}
