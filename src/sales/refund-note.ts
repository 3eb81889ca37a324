import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { businessInfoFor } from '../core/business-info.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { fail, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { type ReadyDocument, readyDocument } from '../printing/ready-document.ts';
import {
  emptyReceiptLine,
  formatNumericDateTime,
  type ReceiptLine,
  receiptLayout,
  receiptLine,
} from '../printing/receipt-lines.ts';
import { requireOwnOutletSale } from './document-outlet.ts';
import { receiptQuantity } from './receipt-labels.ts';

/** The paper that a customer signs and takes along for goods that were returned. */
export function loadRefundNote(context: RequestContext, refundId: string, { copy = false } = {}): ReadyDocument {
  const refund = loadRefund(context.database, refundId);
  requireOwnOutletSale(context, refund.sale_id);
  return readyDocument(
    context,
    `Nota retur ${refund.number}`,
    (columns) => buildRefundNote(context, refund, columns, copy),
    { name: 'Nota retur', forCustomer: true },
  );
}

type Refund = Row<'refunds'> & {
  saleNumber: string;
  locationId: string | null;
  customerId: string | null;
  customerName: string | null;
  userName: string | null;
  approverName: string | null;
};

const loadRefund = (database: AppDatabase, refundId: string): Refund =>
  database.selectOne<Refund>(
    `SELECT r.*, s.number AS saleNumber, s.location_id AS locationId, s.customer_id AS customerId,
       c.name AS customerName, u.name AS userName, a.name AS approverName
     FROM refunds r JOIN sales s ON s.id = r.sale_id LEFT JOIN customers c ON c.id = s.customer_id
       LEFT JOIN users u ON u.id = r.user_id LEFT JOIN users a ON a.id = r.approved_by
     WHERE r.id = ?`,
    [refundId],
  ) ?? fail(notFoundError('Retur'));

function buildRefundNote(context: RequestContext, refund: Refund, columns: number, copy: boolean): ReceiptLine[] {
  const { database } = context;
  const business = businessInfoFor(database, refund.locationId);
  const { dashes, pair, paragraph, centered, money, signatures } = receiptLayout(columns);
  const lines = [
    ...centered(business.name, true, true),
    ...centered(business.address),
    ...centered(business.phone && `Telp. ${business.phone}`),
    ...centered('NOTA RETUR', true, true),
  ];
  if (copy) lines.push(...centered('*** SALINAN ***', true));
  lines.push(
    dashes,
    ...pair('No', refund.number),
    ...pair('Tanggal', formatNumericDateTime(refund.at)),
    ...pair('Struk asal', refund.saleNumber),
    ...pair('Kasir', refund.userName ?? '-'),
  );
  if (refund.approved_by !== null && refund.approved_by !== refund.user_id) {
    lines.push(...pair('Disetujui', refund.approverName ?? '-'));
  }
  if (refund.customerName) lines.push(...pair('Pelanggan', refund.customerName));

  lines.push(dashes);
  for (const item of loadReturnedItems(database, refund.id)) {
    lines.push(...paragraph(item.name), ...money(`  ${returnedQuantity(item)}`, item.amount));
    if (item.restock !== 1) lines.push(receiptLine('  (tidak kembali ke stok)'));
  }

  const paidBack = refund.total - refund.receivable_credit;
  lines.push(dashes, ...money('TOTAL RETUR', refund.total, { bold: true, big: true }));
  if (refund.receivable_credit > 0) lines.push(...money('Mengurangi piutang', refund.receivable_credit));
  if (paidBack > 0) lines.push(...money(`Dikembalikan (${paymentMethodLabel(refund.method)})`, paidBack));
  if (refund.method === 'STORE_CREDIT' && refund.customerId !== null) {
    lines.push(...money('Sisa saldo', customerCreditBalance(database, refund.customerId, refund.at)));
  }
  return [
    ...lines,
    dashes,
    ...paragraph(`Alasan: ${refund.reason}`),
    emptyReceiptLine,
    ...signatures({ title: 'Pelanggan' }, { title: 'Kasir' }),
  ];
}

type ReturnedItem = Pick<Row<'refund_items'>, 'qty_milli' | 'amount' | 'restock'> &
  Pick<Row<'sale_items'>, 'uom_code' | 'uom_factor_milli'> & { name: string; unit: string | null };

const loadReturnedItems = (database: AppDatabase, refundId: string): ReturnedItem[] =>
  database.selectAll(
    `SELECT ri.qty_milli, ri.amount, ri.restock, si.name_snapshot AS name, si.uom_code, si.uom_factor_milli, u.code AS unit
     FROM refund_items ri JOIN sale_items si ON si.id = ri.sale_item_id LEFT JOIN item_variants v ON v.id = si.variant_id
       LEFT JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id
     WHERE ri.refund_id = ? ORDER BY ri.rowid`,
    [refundId],
  );

/** In the unit in which the goods were sold, where that comes out even. */
const returnedQuantity = ({ qty_milli, uom_code, uom_factor_milli, unit }: ReturnedItem): string =>
  uom_code && uom_factor_milli && (qty_milli * 1000) % uom_factor_milli === 0
    ? receiptQuantity((qty_milli * 1000) / uom_factor_milli, uom_code)
    : receiptQuantity(qty_milli, unit);
