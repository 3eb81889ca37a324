import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/files/rows.ts';
import { exportTableFile } from '../core/files/table-file.ts';
import type { LongWork, Steps } from '../core/long-work.ts';
import {
  exportDateRangeText,
  type PeriodSelection,
  type PeriodTimes,
  periodDates,
  periodTimes,
} from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn } from '../core/settings.ts';
import { loadExpenses } from '../finance/expense-list.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import type { SharedFile } from '../platform/share.ts';
import { accessibleOutlets } from '../staff/outlet-access.ts';
import { countedCashDiff } from './cash-difference.ts';
import { cashierShifts } from './cashier-shifts.ts';
import { ordersPickedUpIn } from './picked-up-work.ts';

/** How an outlet did in a period. */
export interface BranchFigures {
  id: string;
  name: string;
  netTurnover: number;
  transactions: number;
  averageBasket: number;
  returns: number;
  voids: number;
  /** Null where the store keeps its expenses elsewhere. */
  expenses: number | null;
  shiftCashDiff: number;
  hasShifts: boolean;
  /** Vehicles that were fetched, also those that came back under warranty. */
  pickedUp: number;
}

/** The outlets that the user may see, side by side. */
export function* compareBranches(context: RequestContext, period: PeriodSelection): Steps<BranchFigures[]> {
  const outlets = accessibleOutlets(context, { activeOnly: true, storesOnly: true });
  const branches: BranchFigures[] = [];
  for (const { id, name } of outlets) {
    branches.push({ id, name, ...branchFigures(context, id, period) });
    yield { done: branches.length, total: outlets.length };
  }
  return branches;
}

function branchFigures(
  context: RequestContext,
  id: string,
  period: PeriodSelection,
): Omit<BranchFigures, 'id' | 'name'> {
  const { database } = context;
  const times = periodTimes(period);
  const sales = salesSummary(context, times, id);
  const hasFinance = isModuleOn(database, 'finance');
  return {
    netTurnover: sales.netAfterRefunds,
    transactions: sales.transactions,
    averageBasket: sales.averageBasket,
    returns: sales.refunds,
    voids: sales.voidTotal,
    expenses: hasFinance ? loadExpenses(context, { period, branch: id, limit: 0 }).total : null,
    shiftCashDiff: countedCashDiff(database, times, id).shiftCashDiff,
    hasShifts: cashierShifts(database, times, id).hasShifts,
    pickedUp: pickedUpVehicles(database, times, id),
  };
}

function pickedUpVehicles(database: AppDatabase, times: PeriodTimes, outletId: string): number {
  const { sql, params } = ordersPickedUpIn(times, outletId);
  const counted = database.selectOne(`SELECT count(*) AS count FROM service_orders o WHERE ${sql}`, params);
  return (counted as { count: number }).count;
}

export async function* exportBranchComparison(context: RequestContext, period: PeriodSelection): LongWork<SharedFile> {
  const branches = yield* compareBranches(context, period);
  return yield* exportTableFile({
    name: `perbandingan-cabang_${exportDateRangeText(period)}`,
    format: 'xlsx',
    sheetName: 'Perbandingan cabang',
    subject: `Perbandingan cabang ${periodDates(period)}`,
    rows: comparisonRows(branches),
  });
}

const comparisonRows = (branches: readonly BranchFigures[]): Row[] => [
  [...['Cabang', 'Omzet neto', 'Transaksi', 'Rata-rata', 'Retur', 'Void', 'Pengeluaran', 'Selisih kas'], pickedUpLabel],
  ...branches.map((branch) => [
    branch.name,
    branch.netTurnover,
    branch.transactions,
    branch.averageBasket,
    branch.returns,
    branch.voids,
    branch.expenses ?? 0,
    branch.shiftCashDiff,
    branch.pickedUp,
  ]),
];

export const pickedUpLabel = 'Kendaraan diambil';
