import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { getSale } from './stored-sale.ts';

/** A sale for who may look at its paper. */
export function requireOwnOutletSale(context: RequestContext, saleId: string): Row<'sales'> {
  const sale = getSale(context.database, saleId);
  requireOwnOutletDocument(context, sale.location_id);
  return sale;
}
