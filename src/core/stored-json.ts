/** The texts of a stored JSON list, or null when it holds none. */
export function parseIdList(json: string | null): string[] | null {
  const value = parseJson(json);
  if (!Array.isArray(value)) return null;
  const ids = value.filter((id): id is string => typeof id === 'string' && id !== '');
  return ids.length > 0 ? ids : null;
}

export function parseIdMap(json: string | null): Map<string, string> {
  const value = parseJson(json);
  if (!isJsonObject(value)) return new Map();
  return new Map(
    Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== ''),
  );
}

/** Stored JSON that came from elsewhere may be missing or damaged; both count as nothing. */
export function parseJson(json: unknown): unknown {
  if (typeof json !== 'string') return null;
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}

export const isJsonObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function jsonListOrEmpty(json: unknown): unknown[] {
  const value = parseJson(json);
  return Array.isArray(value) ? value : [];
}
