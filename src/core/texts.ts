/** A text without the blanks around it; an empty one is none. */
export const trimOrNull = (text: string | null | undefined): string | null => text?.trim() || null;

/** Sorts texts by their characters, alike on every device. */
export const compareText = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);
