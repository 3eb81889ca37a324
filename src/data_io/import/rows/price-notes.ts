import { vehiclePriceKeys } from '../columns/catalogue-columns.ts';
import { CellProblem, parseRupiah } from './cell-parsers.ts';
import type { TextsOf } from './import-row.ts';

/** What looks wrong with the prices of a whole list, though each of them could be right. */
export function notesOnPrices(textsOf: TextsOf): string[] {
  const amountsOf = (key: string) => (textsOf(key) ?? []).map(amountIn);
  const prices = amountsOf('harga_jual');
  const costs = amountsOf('harga_modal');
  const gains = prices.flatMap((price, row) => (price && costs[row] ? [price - costs[row]] : []));
  const allPrices = [...prices, ...vehiclePriceKeys.flatMap(amountsOf)].filter((price) => price > 0);
  return [
    isMostly(gains, (gain) => gain < 0) &&
      'Kebanyakan harga jual di bawah harga modal. Kolomnya tertukar? Periksa lewat Ubah pasangan.',
    isMostly(allPrices, (price) => price < 1000) &&
      'Kebanyakan harga di bawah Rp1.000. Ditulis dalam ribuan? Di file, tulis 18.000, bukan 18.',
  ].filter((note) => typeof note === 'string');
}

const isMostly = (amounts: readonly number[], isSo: (amount: number) => boolean): boolean =>
  amounts.filter(isSo).length > amounts.length / 2;

/** 0 for what is no price: that stands beside its row. */
function amountIn(text: string): number {
  try {
    return parseRupiah({ label: '', text, isNumber: false });
  } catch (problem) {
    if (problem instanceof CellProblem) return 0;
    throw problem;
  }
}
