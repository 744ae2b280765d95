/** The state of a sign-in, and each step of it. */
export interface GoogleIdentityEvent {
  eventType?: string;
  accountId?: string;
  errorMessage?: string;
  [member: string]: unknown;
}
