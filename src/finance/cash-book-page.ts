import { listCashAccounts } from '../cash/cash-accounts.ts';
import type { RequestContext } from '../core/request-context.ts';
import { staffToChoose } from '../staff/staff-names.ts';
import { type CashBook, type CashBookSearch, cashBook } from './cash-book.ts';

interface Choice {
  id: string;
  name: string;
}

/** The cash book with what it can be narrowed to. */
export interface CashBookPage {
  book: CashBook;
  accounts: Choice[];
  staff: Choice[];
}

/** Nobody scrolls further; the totals and the file are about all entries. */
const shownEntries = 500;

export const loadCashBook = (context: RequestContext, wanted: CashBookSearch): CashBookPage => ({
  book: cashBook(context, wanted, shownEntries),
  accounts: listCashAccounts(context).map(({ id, name }) => ({ id, name })),
  staff: staffToChoose(context.database),
});
