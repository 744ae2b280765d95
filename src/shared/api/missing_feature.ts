const REFUSAL = 'not available in this version of tessarin yet.';

/** What the host answers for a feature that it doesn't have. */
export const describeMissingFeature = (feature: string): string => `${feature}: ${REFUSAL}`;

/** Nothing went wrong then: there is only nothing to use. */
export const isMissingFeature = (failure: unknown): boolean =>
  failure instanceof Error && failure.message.endsWith(REFUSAL);
