/** What is brought in: customers with what they have and owe, the catalogue, or what is left of laundry packages. */
export type ImportKind = 'customers' | 'products' | 'quota';

/** A column that an import understands. */
export interface ColumnSpec {
  /** Its title in the template: "harga_jual". */
  key: string;
  /** Other titles by which it is known for sure. */
  aliases: readonly string[];
  required: boolean;
  /** New rows can't do without it. Only such columns are guessed by their title. */
  needed: boolean;
  /** How its cells are written, an example, and what else there is to know. */
  hint: string;
  example: string;
  note: string;
  /** Digits that a spreadsheet must not take for a number. */
  asText: boolean;
}

/** "Harga Jual (Rp)*", "harga-jual" and "Hrg. Jual" are all "harga_jual". */
export const headerKey = (title: string): string =>
  title
    // No title is longer; what a broken file has there would only cost time.
    .slice(0, 200)
    .toLowerCase()
    .replace(/\([^)]*\)/g, '')
    .replaceAll('*', '')
    .trim()
    .replace(/[\s\-./]+/g, '_')
    .replace(/_+/g, '_')
    .replace(/^_|_$/g, '')
    .replace(/(^|_)hrg(?=_|$)/g, '$1harga');

/** Builds a specification from a line of one of the tables. */
export const column = (
  key: string,
  aliases: string,
  hint: string,
  example: string,
  note: string,
  marks: { required?: boolean; needed?: boolean; asText?: boolean } = {},
): ColumnSpec => ({
  key,
  aliases: aliases === '' ? [] : aliases.split(' '),
  required: false,
  needed: marks.required ?? false,
  asText: false,
  hint,
  example,
  note,
  ...marks,
});

/** "dd/mm/yyyy · contoh: 17/08/1990" */
export const hintWithExample = ({ hint, example }: Pick<ColumnSpec, 'hint' | 'example'>): string =>
  example === '' ? hint : `${hint} · contoh: ${example}`;
