import { mostTitleRows } from '../file/sheet.ts';
import { type ColumnSpec, headerKey, type ImportKind } from './column-spec.ts';
import { costTitles, plainPrices, synonymsOf } from './synonyms.ts';

/** The column of ours that one column of the file was paired with. */
export interface ColumnMatch {
  key: string | null;
  /** "guess" by words that both have, which somebody should check; "ignored" holds what its user may not know. */
  level: 'sure' | 'guess' | 'none' | 'ignored';
  /** The column of ours that it would have been, but for an earlier one of the same name. */
  takenKey?: string;
}

/** The columns into which a file is sorted. */
export interface KnownColumns {
  kind: ImportKind;
  columns: readonly ColumnSpec[];
  /** Who may not know what goods cost doesn't bring that in either. */
  hidesCost: boolean;
}

/** Pairs the columns of a file with ours: first those whose names are known, then those with names much alike. */
export function autoMatchColumns(headers: readonly string[], known: KnownColumns): ColumnMatch[] {
  const names = titleKeys(headers, known);
  const { byName, isHidden, candidates } = namesOf(known);
  const balance = balances[known.kind] ?? '';
  const hasBalance = names.some((name) => byName.get(name) === balance);
  const keys = names.map((name) => (name === 'sisa' && hasBalance ? balance : byName.get(name)));
  const columnFor = (key: string): number => {
    const left = names.findIndex((name, column) => keys[column] === key && saysWhatIsLeft(name));
    return left === -1 ? keys.indexOf(key) : left;
  };
  const taken = new Set<string>();
  const matches = keys.map((key, column): ColumnMatch => {
    if (key === undefined) return { key: null, level: isHidden(names[column] as string) ? 'ignored' : 'none' };
    if (columnFor(key) !== column) return { key: null, level: 'none', takenKey: key };
    taken.add(key);
    return { key, level: 'sure' };
  });
  const guessed = matches.map((match, index): ColumnMatch => {
    const name = names[index] as string;
    if (match.level !== 'none' || match.takenKey || plainPrices.includes(name)) return match;
    const guess = guessColumn(name, candidates, taken);
    if (guess === null) return match;
    taken.add(guess);
    return { key: guess, level: 'guess' };
  });
  const price = names.findIndex((name) => plainPrices.includes(name));
  const needsPrice = byName.has('harga_jual') && !taken.has('harga_jual');
  // Beside "Harga Jasa" or "Harga Motor", "Harga Part" may be what a service needs besides.
  const prices = names.filter((name) => name.startsWith('harga_') && !costTitles.includes(name));
  if (needsPrice && price !== -1) guessed[price] = { key: 'harga_jual', level: prices.length > 1 ? 'guess' : 'sure' };
  return guessed;
}

/** What goes up and down, and has a column "Sisa" in many lists. */
const balances: Readonly<Partial<Record<ImportKind, string>>> = { customers: 'saldo_piutang', products: 'stok_awal' };

/** Counts before other columns of the same thing, which tell how much there was at first. */
const saysWhatIsLeft = (name: string): boolean =>
  /(?:^|_)(?:sisa|akhir|outstanding|unpaid|remaining)(?:_|$)/.test(name);

const paymentOrMovement =
  /^(?:(?:total|jumlah|sudah|stok|barang|qty)_)*(?:(?:di|ter)?bayar|pembayaran|cicilan|angsuran|setoran|paid|payments?|masuk|keluar|terjual|in|out)(?:_\d+)?$/;

/**
 * The titles of a file as they are known. "Saldo" is money of the customer, but in a book of debts or stock, after a column of
 * what was paid or moved, it is what is left: there it goes by "sisa".
 */
export function titleKeys(headers: readonly string[], known: KnownColumns): string[] {
  const names = headers.map(headerKey);
  const { byName } = namesOf(known);
  const balance = balances[known.kind] ?? '';
  const amounts = names.filter((name) => name === 'sisa' || byName.get(name) === balance);
  const moved = names.findIndex((name) => paymentOrMovement.test(name));
  if (moved === -1 || amounts.length === 0 || amounts.some(saysWhatIsLeft)) return names;
  return names.map((name, column) => (name === 'saldo' && column > moved ? 'sisa' : name));
}

/** The first column that claims a name owns it, and a column's own names go before synonyms. */
function namesOf({ kind, columns, hidesCost }: KnownColumns) {
  const byName = new Map<string, string>();
  const claim = (key: string, names: readonly string[]) => {
    for (const name of names.map(headerKey)) if (!byName.has(name)) byName.set(name, key);
  };
  for (const { key, aliases } of columns) claim(key, [key, ...aliases]);
  for (const { key } of columns) claim(key, synonymsOf(kind, key));
  const hidden = new Set(hidesCost ? costTitles : []);
  // A wrong guess that nobody notices costs more than a column that stays out.
  const candidates = columns
    .filter(({ needed }) => needed)
    .flatMap(({ key, aliases }) =>
      [key, ...aliases, ...synonymsOf(kind, key)].map((name) => ({ key, words: wordsOf(name) })),
    );
  return { byName, isHidden: (name: string) => hidden.has(name), candidates };
}

/** They stand in titles of all kinds: "No" numbers the rows, and "Total" is that of a sale as well as that of a debt. */
const wordsThatSayNothing = new Set(
  '|per|dan|yang|of|the|and|rp|idr|no|nomor|number|kode|code|id|total|jumlah|amount|sisa|saldo|harga|price|tgl|tanggal|date'.split(
    '|',
  ),
);

const wordsOf = (name: string): Set<string> =>
  new Set(
    headerKey(name)
      .split('_')
      .filter((word) => !wordsThatSayNothing.has(word)),
  );

/** The free column that has most words in common with the title, when that is more than half of them. */
function guessColumn(
  title: string,
  candidates: readonly { key: string; words: ReadonlySet<string> }[],
  taken: ReadonlySet<string>,
): string | null {
  const words = wordsOf(title);
  let best: { key: string | null; score: number } = { key: null, score: 0.5 };
  for (const candidate of candidates) {
    if (taken.has(candidate.key)) continue;
    const common = [...candidate.words].filter((word) => words.has(word)).length;
    const score = (2 * common) / (words.size + candidate.words.size || 1);
    if (score > best.score) best = { key: candidate.key, score };
  }
  return best.key;
}

/** The row that names most columns, at least one of them a required one; null when none does. */
export function detectHeaderRow(
  rows: readonly { line: number; cells: readonly string[] }[],
  known: KnownColumns,
): number | null {
  const required = new Set(known.columns.filter((column) => column.required).map(({ key }) => key));
  let best: { line: number | null; count: number } = { line: null, count: 1 };
  for (const { line, cells } of rows.slice(0, mostTitleRows)) {
    const keys = autoMatchColumns(cells, known).flatMap(({ key }) => (key === null ? [] : [key]));
    if (keys.length > best.count && keys.some((key) => required.has(key))) best = { line, count: keys.length };
  }
  return best.line;
}
