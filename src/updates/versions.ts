/** "1.4.2" and "v1.4.2-beta.1" as their numbers; what follows a "-", "+" or blank doesn't count. */
function numbersOf(version: string): number[] {
  const [numbers = ''] = version
    .trim()
    .replace(/^[vV]/, '')
    .split(/[-+\s]/);
  return numbers.split('.').map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0));
}

/** -1 when the first version is the lower one, 1 when it is the higher; 1.2 is 1.2.0. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [one, other] = [numbersOf(a), numbersOf(b)];
  for (let index = 0; index < Math.max(one.length, other.length); index++) {
    const difference = (one[index] ?? 0) - (other[index] ?? 0);
    if (difference !== 0) return difference < 0 ? -1 : 1;
  }
  return 0;
}

/** Tells apart what versions of the same numbers don't: 1.4.2-beta.1 comes before 1.4.2-beta.2, and both before 1.4.2. */
export function versionCodeOf(version: string): number {
  const [major = 0, minor = 0, patch = 0] = numbersOf(version);
  const trial = /-\D*(\d+)/.exec(version)?.[1];
  return ((major * 100 + minor) * 100 + patch) * 100 + (trial === undefined ? 99 : Number(trial));
}
