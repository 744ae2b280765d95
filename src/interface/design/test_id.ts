/** Screens write a test id either way. */
export interface TestIdProps {
  testid?: string;
  'data-testid'?: string;
}
