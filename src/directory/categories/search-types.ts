import { foldDiacritics } from '../regions/fold-text.ts';
import { categoryGroups, type GroupEntry, type TypeEntry } from './categories.ts';

const wordsOf = (text: string): string[] =>
  foldDiacritics(text.toLowerCase())
    .split(/[^a-z0-9]+/)
    .filter(Boolean);

const mostFound = 200;

/**
 * The business types that somebody may mean, by the beginnings of words: first those with such a name, then those that
 * people also call so, then all of a group with such a name.
 */
export function searchBusinessTypes(query: string): string[] {
  const wanted = wordsOf(query);
  if (wanted.length === 0) return [];
  const matches = (text: string) => {
    const words = wordsOf(text);
    return wanted.every((beginning) => words.some((word) => word.startsWith(beginning)));
  };
  const rankOf = (type: TypeEntry, group: GroupEntry) => {
    const slug = type.code.slice(group.code.length + 1);
    return [[type.label], [...type.keywords, slug], [group.label]].findIndex((texts) => texts.some(matches));
  };
  return categoryGroups
    .flatMap((group) => group.types.map((type) => ({ code: type.code, rank: rankOf(type, group) })))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank)
    .slice(0, mostFound)
    .map(({ code }) => code);
}
