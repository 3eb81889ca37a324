/** Letters without their accents. */
export const foldDiacritics = (text: string): string => text.normalize('NFKD').replace(/[\u0300-\u036f]/g, '');

/** "Kabupaten-Bandung" as "kabupatenbandung": names are found however somebody writes them. */
export const foldForSearch = (text: string): string =>
  foldDiacritics(text.toLowerCase()).replace(/[^\p{L}\p{N}]/gu, '');

/** What is too short finds half the country, and no place has such a long name. */
export const isSearchable = (folded: string): boolean => folded.length >= 2 && folded.length <= 60;
