/** The one form in which times are stored. They are compared as text, so every digit has its place. */
export const isoUtc = (time: Date): string => time.toISOString();

export const nowIso = (): string => isoUtc(new Date());

export const daysAgo = (days: number): string => isoUtc(new Date(Date.now() - days * 86_400_000));
