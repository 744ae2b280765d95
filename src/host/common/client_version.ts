interface ClientVersion {
  version: string;
  source: 'package.json' | 'application';
}

/** The desktop reports the runtime's version for an application without one of its own. */
export function pickClientVersion(
  packageVersion: string | undefined,
  applicationVersion: string,
  runtimeVersion: string,
): ClientVersion {
  const fromPackage = packageVersion?.trim();
  if (fromPackage) return { version: fromPackage, source: 'package.json' };
  return {
    version: applicationVersion.trim() || runtimeVersion.trim() || '0.0.0',
    source: 'application',
  };
}
