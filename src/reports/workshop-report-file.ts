import { paymentMethodLabel } from '../cash/payment-methods.ts';
import type { Row } from '../core/files/rows.ts';
import { exportTableFile } from '../core/files/table-file.ts';
import type { LongWork } from '../core/long-work.ts';
import { exportDateRangeText, type PeriodSelection, periodDates } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { SharedFile } from '../platform/share.ts';
import type { SoldWork, VehicleGroup } from './picked-up-work.ts';
import { buildWorkshopReport, type WorkshopReport } from './workshop-report.ts';

export async function* exportWorkshopReport(context: RequestContext, period: PeriodSelection): LongWork<SharedFile> {
  const report = yield* buildWorkshopReport(context, period);
  return yield* exportTableFile({
    name: `laporan-bengkel_${exportDateRangeText(period)}`,
    format: 'xlsx',
    sheetName: 'Laporan bengkel',
    subject: `Laporan bengkel ${periodDates(period)}`,
    rows: workshopReportRows(report, periodDates(period)),
  });
}

/** What is so only now, such as the vehicles that wait, isn't in the file: it is read later. */
function workshopReportRows(report: WorkshopReport, periodText: string): Row[] {
  const { partRevenue, partCost, warranty, mechanics } = report;
  return [
    ['Bagian', 'Rincian', 'Jumlah', 'Rupiah'],
    ['Periode', periodText, null, null],
    ['Ringkasan', 'Kendaraan masuk', report.received, null],
    ['Ringkasan', 'Diambil', report.pickedUp, null],
    ['Ringkasan', 'Dibatalkan', report.cancelled, null],
    ['Ringkasan', 'Omzet (setelah retur)', null, report.netAfterRefunds],
    ...report.paymentMethods.map(({ method, count, amount }) => [
      'Cara bayar',
      paymentMethodLabel(method),
      count,
      amount,
    ]),
    ['Jasa vs part', 'Omzet jasa', null, report.serviceRevenue],
    ['Jasa vs part', `Omzet part ${withoutCounterSales}`, null, partRevenue],
    ...(partCost === null ? [] : [['Jasa vs part', `Laba part ${withoutCounterSales}`, null, partRevenue - partCost]]),
    ...mechanics.map(({ name, vehicles, serviceRevenue }) => ['Per mekanik', name, vehicles, serviceRevenue]),
    ...mechanics.map(({ name, vehicles, commission }) => ['Komisi mekanik', name, vehicles, commission]),
    ...soldRows('Part terlaris di order servis', report.topParts),
    ...soldRows('Jasa terlaris', report.topServices),
    ...vehicleRows('Per jenis kendaraan', report.vehicleTypes),
    ...vehicleRows('Per merek', report.brands),
    ...report.declinedWork.map(({ orderNumber, plate, description, value }) => [
      'Pekerjaan ditolak',
      `${orderNumber} ${plate}: ${description}`,
      1,
      value,
    ]),
    ['Garansi', 'Klaim garansi', warranty.claimedOrders, warranty.totalValue],
    ['Jatuh tempo servis', 'Kendaraan', report.serviceDue, null],
  ];
}

const withoutCounterSales = '(tanpa Jual sparepart)';

const soldRows = (part: string, groups: readonly SoldWork[]): Row[] =>
  groups.map(({ label, qtyMilli, revenue }) => [part, label, qtyMilli / 1000, revenue]);

const vehicleRows = (part: string, groups: readonly VehicleGroup[]): Row[] =>
  groups.map(({ label, count, revenue }) => [part, label, count, revenue]);
