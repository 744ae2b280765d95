/**
 * Reads version texts into numbers and pre-release identifiers, and ranks them. A text without all
 * three numbers becomes undefined, and then isNewerVersion answers false instead of failing. What
 * follows a plus is matched but not kept, so 1.0.0+a and 1.0.0+b rank equal.
 */
interface SemanticVersion {
  major: number;
  minor: number;
  patch: number;
  prerelease: string[];
}

const versionPattern = /^v?(\d+)\.(\d+)\.(\d+)(?:-([0-9A-Za-z.-]+))?(?:\+[0-9A-Za-z.-]+)?$/;
const isNumeric = (identifier: string) => /^\d+$/.test(identifier);

export function parseSemver(text: string): SemanticVersion | undefined {
  const match = versionPattern.exec(text.trim());
  if (!match) return undefined;
  const [, major, minor, patch, prerelease] = match;
  return {
    major: Number(major),
    minor: Number(minor),
    patch: Number(patch),
    prerelease: prerelease?.split('.') ?? [],
  };
}

export function compareSemver(first: SemanticVersion, second: SemanticVersion): number {
  // The first difference other than zero decides: 1.10.0 against 1.9.9 gives 0, then 10 - 9 = 1,
  // and the patch no longer counts.
  const byNumbers = first.major - second.major || first.minor - second.minor || first.patch - second.patch;
  if (byNumbers !== 0) return byNumbers;
  // A release ranks above its own pre-releases.
  if (first.prerelease.length === 0 || second.prerelease.length === 0) {
    // For 1.0.0-rc.1 against 1.0.0 this is 0 - 2 = -2; two plain releases give 0.
    return second.prerelease.length - first.prerelease.length;
  }
  for (const [index, identifier] of first.prerelease.entries()) {
    const other = second.prerelease[index];
    // All identifiers so far were equal and the first has more, so 1.0.0-alpha.1 ranks above
    // 1.0.0-alpha.
    if (other === undefined) return 1;
    const order = comparePrereleaseIdent(identifier, other);
    if (order !== 0) return order;
  }
  return first.prerelease.length - second.prerelease.length;
}

/** Numbers compare by value and rank below other identifiers, which compare by character code. */
function comparePrereleaseIdent(first: string, second: string): number {
  if (isNumeric(first) && isNumeric(second)) return Number(first) - Number(second);
  if (isNumeric(first)) return -1;
  if (isNumeric(second)) return 1;
  return first === second ? 0 : first < second ? -1 : 1;
}

/** Whether both texts are versions and the first is the newer one. */
export function isNewerVersion(first: string, second: string): boolean {
  const firstVersion = parseSemver(first);
  const secondVersion = parseSemver(second);
  return (
    firstVersion !== undefined &&
    secondVersion !== undefined &&
    compareSemver(firstVersion, secondVersion) > 0
  );
}
