/** For what follows a change that stands already: a failure here is no reason to call the change refused. */
export function followUp(action: () => void): void {
  try {
    action();
  } catch (error) {
    console.error(error);
  }
}
