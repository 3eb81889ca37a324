import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { fullVariantNameSql } from '../inventory/variant-names.ts';
import { canManagePurchasing, canOpenPayables } from './purchasing-access.ts';
import { openPayablesSql, requireSupplier, supplierIsUsed } from './supplier-records.ts';

/** A supplier with everything that the store has had to do with it. */
export interface SupplierDetail {
  supplier: Row<'suppliers'>;
  products: SupplierProduct[];
  /** The newest 100. */
  receipts: SupplierReceipt[];
  /** The earliest due first. Null for who may not see them. */
  openPayables: SupplierPayable[] | null;
  payableBalance: number;
  totalPurchases: number;
  /** Documents name it, so that it can only be switched off. */
  isUsed: boolean;
  mayManage: boolean;
}

export interface SupplierProduct {
  variantId: string;
  label: string;
  sku: string | null;
  supplierSku: string | null;
  /** For one base unit. */
  lastPrice: number;
  updatedAt: string;
}

export interface SupplierReceipt {
  id: string;
  number: string;
  at: string;
  total: number;
  paymentType: string;
  supplierInvoiceNo: string | null;
}

export interface SupplierPayable {
  id: string;
  number: string;
  dueDate: string | null;
  rest: number;
}

export function loadSupplierDetail(context: RequestContext, supplierId: string): SupplierDetail {
  const { database } = context;
  const supplier = requireSupplier(database, supplierId);
  const sums = database.selectOne<Pick<SupplierDetail, 'payableBalance' | 'totalPurchases'>>(
    `SELECT ${openPayablesSql} AS payableBalance,
       (SELECT coalesce(sum(total), 0) FROM goods_receipts WHERE supplier_id = s.id) AS totalPurchases
     FROM suppliers s WHERE s.id = ?`,
    [supplierId],
  ) as Pick<SupplierDetail, 'payableBalance' | 'totalPurchases'>;
  return {
    supplier,
    products: database.selectAll(
      `SELECT sp.variant_id AS variantId, ${fullVariantNameSql} AS label, v.sku,
         sp.supplier_sku AS supplierSku, sp.last_price AS lastPrice, sp.updated_at AS updatedAt
       FROM supplier_products sp JOIN item_variants v ON v.id = sp.variant_id JOIN items i ON i.id = v.item_id
       WHERE sp.supplier_id = ? ORDER BY i.name`,
      [supplierId],
    ),
    receipts: database.selectAll(
      `SELECT id, number, at, total, payment_type AS paymentType, supplier_invoice_no AS supplierInvoiceNo
       FROM goods_receipts WHERE supplier_id = ? ORDER BY at DESC LIMIT 100`,
      [supplierId],
    ),
    openPayables: canOpenPayables(context)
      ? database.selectAll(
          `SELECT id, number, due_date AS dueDate, amount - paid_amount AS rest FROM payables
           WHERE supplier_id = ? AND status = 'OPEN' ORDER BY due_date`,
          [supplierId],
        )
      : null,
    ...sums,
    isUsed: supplierIsUsed(database, supplierId),
    mayManage: canManagePurchasing(context),
  };
}
