import { openShiftOfUser } from '../cash/shifts.ts';
import { isStockedGood } from '../catalog/product-records.ts';
import { hasPermission } from '../core/access.ts';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isModuleOn } from '../core/settings.ts';
import { sumOf } from '../core/sum-of.ts';
import { erasedName } from '../customers/erased-customers.ts';
import { saleHasStockMovements } from '../pos/sold-goods.ts';
import { requireOwnOutletSale } from './document-outlet.ts';
import { paymentsToCheck } from './payments-to-check.ts';
import type { SoldUnits } from './refund-quantity.ts';
import type { RefundMethod } from './refund-sale.ts';
import { checkSaleReturn, type ReturnLine } from './sale-return-check.ts';
import { findVoidObstacle } from './void-obstacle.ts';

/** What the screen shows on which goods of a sale are taken back. */
export interface RefundForm {
  number: string;
  at: string;
  /** Null for who gave no name: nothing can go to a store credit then. */
  customerName: string | null;
  grandTotal: number;
  refundedTotal: number;
  /** What is still owed for the sale: a return makes that smaller before any money goes back. */
  openDebt: number;
  /** As the sale was paid, by a transfer that nobody has seen or from a balance: the drawer got nothing for it. */
  usualMethod: RefundMethod;
  /** The money may never have come, and it is too late for a void: who sells it again as a debt still asks for it. */
  couldBecomeDebt: boolean;
  /** The user can't do this alone. */
  needsApproval: boolean;
  /** Cash is taken from the user's own shift, or else from the drawer that is in use. */
  hasOwnShift: boolean;
  lines: RefundFormLine[];
  /** What the chosen goods are worth, or why they can't be returned. */
  preview: RefundPreview | { problem: string };
}

export interface RefundFormLine extends SoldUnits {
  saleItemId: string;
  name: string;
  boughtMilli: number;
  leftMilli: number;
  /** Whether the user is asked if the goods go back to the stock. */
  canRestock: boolean;
}

interface RefundPreview {
  total: number;
  receivableCredit: number;
  refundedAmount: number;
}

export function loadRefundForm(context: RequestContext, saleId: string, chosen: readonly ReturnLine[]): RefundForm {
  const { database } = context;
  const stored = requireOwnOutletSale(context, saleId);
  const waiting = sumOf(paymentsToCheck(database, saleId).map(({ amount }) => amount));
  const sale = database.selectOne(
    `SELECT s.number, s.at, c.name AS customerName, s.grand_total AS grandTotal, s.refunded_total AS refundedTotal,
       coalesce((SELECT amount - paid_amount FROM receivables WHERE sale_id = s.id AND status = 'OPEN'), 0) AS openDebt
     FROM sales s LEFT JOIN customers c ON c.id = s.customer_id AND c.id <> ? AND c.name <> ? WHERE s.id = ?`,
    [walkInCustomer.id, erasedName, saleId],
  ) as Omit<RefundForm, 'usualMethod' | 'couldBecomeDebt' | 'needsApproval' | 'hasOwnShift' | 'lines' | 'preview'>;
  // With what was paid on a debt since.
  const paid = sale.grandTotal - sale.openDebt;
  const isFromBalance = sale.customerName !== null && isPaidFromBalance(database, saleId, paid);
  return {
    ...sale,
    usualMethod: waiting > 0 ? 'TRANSFER' : isFromBalance ? 'STORE_CREDIT' : 'CASH',
    // Where something else was paid besides, that would have to be paid again.
    couldBecomeDebt: waiting > 0 && waiting === paid && couldBecomeDebt(context, stored),
    needsApproval: !hasPermission(context, 'sales.void'),
    hasOwnShift: openShiftOfUser(context) !== null,
    lines: loadFormLines(context, saleId),
    preview: refundPreview(context, saleId, chosen),
  };
}

/** At the till, and at least half of it. What was paid beforehand for an order lay there, too, but names that order. */
const isPaidFromBalance = (database: AppDatabase, saleId: string, paid: number): boolean =>
  database.selectOne(
    `SELECT 1 FROM payments
     WHERE sale_id = ? AND method = 'STORE_CREDIT' AND reference IS NULL AND amount * 2 >= ?`,
    [saleId, paid],
  ) !== null;

const couldBecomeDebt = (context: RequestContext, sale: Row<'sales'>): boolean =>
  findVoidObstacle(context.database, sale)?.code === 'VOID_WINDOW_CLOSED' &&
  isModuleOn(context.database, 'finance') &&
  hasPermission(context, 'customers.view');

function loadFormLines({ database }: RequestContext, saleId: string): RefundFormLine[] {
  const movesStock = saleHasStockMovements(database, saleId);
  return database
    .selectAll<Omit<RefundFormLine, 'isFractional' | 'canRestock'> & { itemType: string; fractional: number | null }>(
      `SELECT si.id AS saleItemId, si.name_snapshot AS name, si.qty_milli AS boughtMilli,
         si.qty_milli - si.refunded_qty_milli AS leftMilli, si.uom_code AS uomCode,
         si.uom_factor_milli AS uomFactorMilli, u.code AS unit, u.fractional, si.item_type AS itemType
       FROM sale_items si LEFT JOIN item_variants v ON v.id = si.variant_id LEFT JOIN items i ON i.id = v.item_id
         LEFT JOIN units u ON u.id = i.unit_id
       WHERE si.sale_id = ? ORDER BY si.rowid`,
      [saleId],
    )
    .map(({ itemType, fractional, ...line }) => ({
      ...line,
      isFractional: fractional === 1,
      canRestock: movesStock && (isStockedGood(itemType) || itemType === 'COMPOSITE'),
    }));
}

function refundPreview(
  { database }: RequestContext,
  saleId: string,
  chosen: readonly ReturnLine[],
): RefundPreview | { problem: string } {
  try {
    const { total, receivableCredit } = checkSaleReturn(database, saleId, chosen);
    return { total, receivableCredit, refundedAmount: total - receivableCredit };
  } catch (error) {
    if (error instanceof AppError) return { problem: error.message };
    throw error;
  }
}
