import type { CashBook, CashBookRow } from './cash-book.ts';

export const cashBookTitle = 'Pemasukan & pengeluaran';

/** Stand between the turnover and what is left of it, where there are any. */
export const includedTaxLabel = 'Pajak dalam omzet';
export const bonusLabel = ({ isWholeShop }: CashBook): string =>
  isWholeShop ? 'Bonus saldo & poin (promosi)' : 'Bonus saldo top up (promosi)';

/** No profit: what the sold goods have cost isn't taken off. */
export const leftLabel = 'Sisa sebelum modal barang';

const categoryLabels: Readonly<Record<string, string>> = {
  SALE: 'Penjualan',
  REFUND: 'Retur',
  EXPENSE: 'Pengeluaran',
  PURCHASE: 'Pembelian',
  SUPPLIER_RETURN: 'Retur supplier',
  AR_PAYMENT: 'Bayar piutang',
  AP_PAYMENT: 'Bayar utang',
  TRANSFER: 'Transfer',
  CAPITAL: 'Modal',
  LOAN: 'Pinjaman',
  OTHER_IN: 'Pemasukan lain',
  OTHER_OUT: 'Pengeluaran lain',
  CASH_IN: 'Kas masuk',
  CASH_OUT: 'Kas keluar',
  OPENING: 'Saldo awal',
};

/** What an entry was for; a category that another version wrote is shown as it is. */
export const cashBookRowLabel = ({ refType, direction, category }: CashBookRow): string =>
  refType === 'customer_credit' && direction === 'IN' ? 'Top up saldo' : (categoryLabels[category] ?? category);
