import { formatRupiah } from '../../core/formats.ts';
import type { TopupResult } from './top-up.ts';

export const shiftNeededForTopup = 'Buka shift terlebih dahulu untuk menerima top up tunai';

/** For the books, followed by the customer's name: "Top up saldo Siti". */
export const topupReason = 'Top up saldo';

/** What the cashier reads out to the customer. */
export function topupDoneText({ credited, bonus, balance }: TopupResult): string {
  const withBonus = bonus > 0 ? ` (bonus ${formatRupiah(bonus)})` : '';
  return `Saldo masuk ${formatRupiah(credited)}${withBonus}.\nSaldo sekarang ${formatRupiah(balance)}.`;
}
