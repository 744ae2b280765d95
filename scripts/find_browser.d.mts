export function findBrowser(
  environment?: NodeJS.ProcessEnv,
  platform?: NodeJS.Platform,
  /** Answers the folder of the application that opens links. */
  readDefault?: () => string | undefined,
): string | undefined;
