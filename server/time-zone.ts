const usualZone = 'Asia/Jakarta';

/** The zone by whose clock an outlet works. A name that looks right may still be one that nobody knows here. */
export function knownTimeZone(name: string | null | undefined): string {
  try {
    return new Intl.DateTimeFormat('id-ID', { timeZone: name || usualZone }).resolvedOptions().timeZone;
  } catch {
    return usualZone;
  }
}
