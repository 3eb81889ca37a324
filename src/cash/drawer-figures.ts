import type { DayKey } from '../core/dates.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';

/** What the cash in a drawer is made of, all in whole rupiah. */
export interface DrawerCash {
  openingCash: number;
  /** Cash taken for sales, less the change that was given back. */
  cashSales: number;
  /** Debts that customers paid in cash. */
  receivablePayments: number;
  cashIn: number;
  cashOut: number;
  /** Refunds paid out; what went against a customer's debt is not among them. */
  cashRefunds: number;
}

/** What should be in the drawer. The one sum behind every screen, limit, count and report. */
export const expectedCashInDrawer = (cash: DrawerCash): number =>
  cash.openingCash + cash.cashSales + cash.receivablePayments + cash.cashIn - cash.cashOut - cash.cashRefunds;

/**
 * What should have been in the drawer at the end of a shift. What its cashier signed stays, also when another device has
 * sent a sale since; nobody signs a day of the drawer.
 */
export const expectedAtClose = (shift: Pick<Row<'shifts'>, 'note' | 'expected_cash'>, cash: DrawerCash): number =>
  (isAutoDailyDrawer(shift) ? null : shift.expected_cash) ?? expectedCashInDrawer(cash);

/** A shift or a day of the drawer in figures. */
export interface ShiftSummary extends DrawerCash {
  /** Of completed sales, largest first; cash less the change. */
  paymentsByMethod: { method: string; amount: number; sales: number }[];
  completedCount: number;
  completedTotal: number;
  completedDiscount: number;
  /** What was left to pay when it was sold, whether or not that came in since: the payments and this make the total. */
  completedDue: number;
  voidedCount: number;
  voidedTotal: number;
  refundCount: number;
  refundTotal: number;
  /** The part of it that made debts smaller: no money went back for it. */
  refundedDebt: number;
  /** The rest, largest first. */
  refundsByMethod: { method: string; count: number; total: number }[];
}

/** A day of the drawer with its counts. */
export interface DrawerSummary {
  shift: Row<'shifts'>;
  summary: ShiftSummary;
  drawerDay: DayKey;
  /** Money that counts found too much, and too little. Both are among the cash in and cash out of the summary. */
  countDiffIn: number;
  countDiffOut: number;
  lastCountAt: string | null;
}

export type CountedDrawer = Pick<DrawerSummary, 'countDiffIn' | 'countDiffOut'> & { summary: DrawerCash };

/** What came into a drawer, and what left it. Money that only a count found or missed is neither. */
export const takenIn = ({ summary, countDiffIn }: CountedDrawer): number =>
  summary.cashSales + summary.receivablePayments + summary.cashIn - countDiffIn;
export const paidOut = ({ summary, countDiffOut }: CountedDrawer): number =>
  summary.cashOut + summary.cashRefunds - countDiffOut;
