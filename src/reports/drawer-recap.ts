import { type DrawerSummary, expectedCashInDrawer, paidOut, takenIn } from '../cash/drawer-figures.ts';
import { branchScopeFor } from '../core/access.ts';
import { tableTime } from '../core/dates.ts';
import type { Row } from '../core/files/rows.ts';
import { exportTableFile } from '../core/files/table-file.ts';
import { groupThousands } from '../core/formats.ts';
import type { LongWork, Steps } from '../core/long-work.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import { exportDateRangeText, type PeriodSelection, periodDates, periodTimes } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import type { SharedFile } from '../platform/share.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import { type ReceiptLayout, type ReceiptLine, receiptLayout } from '../printing/receipt-lines.ts';
import { cashDiffText, drawerDifference } from './cash-difference.ts';
import {
  isCashierShift,
  type ShiftReportRow,
  type ShiftUserTotals,
  shiftReport,
  shiftTotalsByOutletAndUser,
} from './shift-report.ts';

export interface DrawerRecapSearch {
  period: PeriodSelection;
  /** As `BranchFilter` gives it. */
  branch: string | null;
}

/** What passed through the drawers of a period. */
export interface DrawerRecap {
  dailyDrawers: DailyDrawer[];
  shifts: ShiftReportRow[];
  /** Of the shifts alone: nobody answers for a daily drawer. */
  cashiers: ShiftUserTotals[];
  hasSeveralOutlets: boolean;
}

interface DailyDrawer {
  day: DrawerSummary;
  locationName: string;
}

export function* loadDrawerRecap(context: RequestContext, wanted: DrawerRecapSearch): Steps<DrawerRecap> {
  const rows = yield* reportOf(context, wanted);
  const shifts = rows.filter(isCashierShift);
  return {
    dailyDrawers: rows.flatMap(({ dailyDrawer, locationName }) =>
      dailyDrawer ? [{ day: dailyDrawer, locationName }] : [],
    ),
    shifts,
    cashiers: shiftTotalsByOutletAndUser(shifts),
    hasSeveralOutlets: hasMultipleStores(context.database),
  };
}

const reportOf = (context: RequestContext, { period, branch }: DrawerRecapSearch): Steps<ShiftReportRow[]> =>
  shiftReport(context, periodTimes(period), branchScopeFor(context, branch));

/** For the receipt printer, or to be sent to somebody. */
export function* printDrawerRecap(context: RequestContext, wanted: DrawerRecapSearch): Steps<ReadyDocument> {
  const { name } = requireBusinessProfile(context);
  const recap = yield* loadDrawerRecap(context, wanted);
  const period = periodDates(wanted.period);
  return readyDocument(
    context,
    `Rekap uang laci ${period}`,
    (columns) => {
      const layout = receiptLayout(columns);
      const { centered, dashes } = layout;
      return [
        ...centered(name, true),
        ...centered('REKAP UANG LACI', true, true),
        ...centered(period),
        dashes,
        ...aboutDailyDrawers(layout, recap),
        ...aboutCashiers(layout, recap),
      ];
    },
    { name: 'Rekap uang laci' },
  );
}

function aboutDailyDrawers({ dashes, pair, money, paragraph }: ReceiptLayout, recap: DrawerRecap): ReceiptLine[] {
  const { dailyDrawers, hasSeveralOutlets } = recap;
  if (dailyDrawers.length === 0) return [];
  const lines = dailyDrawers.flatMap(({ day, locationName }) => {
    const { summary, drawerDay } = day;
    const title = `Laci harian ${drawerDay}`;
    const difference = drawerDifference(day);
    return [
      ...paragraph(hasSeveralOutlets ? `${title} - ${locationName}` : title, { bold: true }),
      ...money('  Sisa kemarin', summary.openingCash),
      ...money('  Masuk', takenIn(day)),
      ...money('  Keluar', -paidOut(day)),
      ...pair('  Selisih', difference === null ? 'tidak dihitung' : signedText(difference)),
      ...money('  Sisa', expectedCashInDrawer(summary)),
    ];
  });
  return [...lines, dashes];
}

function aboutCashiers({ dashes, pair, money, paragraph }: ReceiptLayout, recap: DrawerRecap): ReceiptLine[] {
  const { shifts, cashiers, hasSeveralOutlets } = recap;
  if (shifts.length === 0) return [];
  return [
    ...cashiers.flatMap((cashier) => {
      const { userName, locationName, refunds, voids, cashDiff, cashOver, cashShort, isCounted } = cashier;
      const isOneFigure = isCounted && (cashOver === 0 || cashShort === 0);
      return [
        ...paragraph(hasSeveralOutlets ? `${userName} - ${locationName}` : userName, { bold: true }),
        ...pair('  Shift / transaksi', `${cashier.shifts} / ${cashier.transactions}`),
        ...money('  Penjualan', cashier.salesTotal),
        ...(refunds === 0 ? [] : money('  Retur', -refunds)),
        ...(voids === 0 ? [] : pair('  Void', `${voids}`)),
        ...pair('  Selisih kas', isOneFigure ? signedText(cashDiff) : cashDiffText(cashier, groupThousands)),
      ];
    }),
    dashes,
    ...shifts.flatMap(({ number, userName, closedAt, cashDiff }) =>
      pair(`${number} ${userName}`, closedAt === null ? 'buka' : signedText(cashDiff ?? 0)),
    ),
  ];
}

/** "pas", "+5.000" or "-5.000" */
function signedText(difference: number): string {
  if (difference === 0) return 'pas';
  return `${difference < 0 ? '-' : '+'}${groupThousands(Math.abs(difference))}`;
}

export async function* exportDrawerRecap(
  context: RequestContext,
  wanted: DrawerRecapSearch,
  format: 'csv' | 'xlsx',
): LongWork<SharedFile> {
  const rows = yield* reportOf(context, wanted);
  return yield* exportTableFile({
    name: `uang-laci_${exportDateRangeText(wanted.period)}`,
    format,
    sheetName: 'Uang laci',
    subject: `Uang laci ${periodDates(wanted.period)}`,
    rows: recapRows(rows),
  });
}

const recapRows = (rows: readonly ShiftReportRow[]): Row[] => [
  ['Outlet', 'Kasir', 'Shift', 'Transaksi', 'Penjualan', 'Retur', 'Void', 'Selisih kas'],
  ...shiftTotalsByOutletAndUser(rows).map((totals) => [
    totals.locationName,
    totals.userName,
    totals.shifts,
    totals.transactions,
    totals.salesTotal,
    totals.refunds,
    totals.voids,
    totals.cashDiff,
  ]),
  [],
  [
    ...['No', 'Outlet', 'Kasir', 'Status', 'Buka', 'Tutup', 'Modal awal', 'Transaksi', 'Penjualan', 'Tunai'],
    ...['Kas masuk', 'Kas keluar', 'Retur', 'Seharusnya', 'Dihitung', 'Selisih', 'Jenis'],
  ],
  ...rows.map((row) => [
    row.number,
    row.locationName,
    row.userName,
    row.status,
    tableTime(row.openedAt),
    row.closedAt && tableTime(row.closedAt),
    row.openingCash,
    row.transactions,
    row.salesTotal,
    row.cashSales,
    row.cashIn,
    row.cashOut,
    row.refunds,
    row.expectedCash,
    row.countedCash,
    row.cashDiff,
    isCashierShift(row) ? 'Shift' : 'Laci harian',
  ]),
];
