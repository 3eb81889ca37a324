/** A text without the blanks around it; an empty one is none. */
export const trimOrNull = (text: string | null | undefined): string | null => text?.trim() || null;

/** A text cut to so many letters. Cut by its length, it could end in half an emoji, which no server can read. */
export const firstLetters = (text: string, most: number): string => Array.from(text).slice(0, most).join('');

export const capitalized = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** A name as screens show it and people type it: in spreadsheets, several blanks often stand for one. */
export const withSingleBlanks = (name: string): string => name.replace(/\s+/g, ' ');

/** The same of a column: earlier versions stored all blanks of a name. */
export const singleBlanksSql = (column: string): string => `replace(replace(${column}, '  ', ' '), '  ', ' ')`;

/** What two spellings of one name have in common. */
export const plainName = (name: string): string => withSingleBlanks(name.trim()).toLowerCase();

/** "Ani, Budi dan Cici" */
export const namesText = (names: readonly string[]): string =>
  [names.slice(0, -1).join(', '), ...names.slice(-1)].filter(Boolean).join(' dan ');

/** The things that somebody has written down in one go: "ganti oli dan busi" names two, "oli 1,5 liter" one. */
export const namesIn = (text: string): string[] =>
  text.split(/\bdan\b|[+&]|(?<!\d),|,(?!\d)/i).flatMap((name) => name.trim() || []);

/** What an empty list says, with what was typed behind it: whoever mistyped it sees why there is nothing. */
export function withTyped(empty: string, search: string): string {
  const typed = search.trim();
  return typed === '' ? empty : empty.replace(/\.?$/, (end) => ` "${typed}"${end}`);
}

/** Sorts texts by their characters, alike on every device. */
export const compareText = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

/** The name of a column as everything but SQL writes it: "birth_date" is "birthDate". */
export const camelCase = (column: string): string =>
  column.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase());

export const isEmailAddress = (text: string): boolean => /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(text);
