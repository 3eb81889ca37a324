import type { AppDatabase } from './database/database.ts';
import { hasMultipleStores } from './outlets.ts';
import type { Row } from './schema/contract.ts';

/** Who the business is, on receipts and in messages to customers. */
interface BusinessInfo {
  name: string;
  /** Only where customers have to tell outlets apart. */
  outletName: string | null;
  address: string | null;
  /** Where customers are sent: none rather than that of the main shop. */
  addressToVisit: string | null;
  phone: string | null;
  receiptHeader: string | null;
  receiptFooter: string | null;
}

type Letterhead = Pick<Row<'locations'>, 'name' | 'address' | 'phone' | 'receipt_header' | 'receipt_footer'>;

type Place = Pick<Row<'locations'>, 'address'>;

/** A branch that has no address of its own isn't where the business is. */
export const addressToVisit = (
  outlet: (Place & Pick<Row<'locations'>, 'is_default'>) | null | undefined,
  business: Place | null | undefined,
): string | null => outlet?.address ?? (outlet?.is_default === 0 ? null : (business?.address ?? null));

/** What the outlet leaves open, it shares with the business. */
export function businessInfoFor(database: AppDatabase, locationId: string | null): BusinessInfo {
  const columns = 'name, address, phone, receipt_header, receipt_footer';
  const business = database.selectOne<Letterhead>(`SELECT ${columns} FROM business_profile LIMIT 1`);
  const outlet =
    locationId !== null && hasMultipleStores(database)
      ? database.selectOne<Letterhead & Pick<Row<'locations'>, 'is_default'>>(
          `SELECT ${columns}, is_default FROM locations WHERE id = ?`,
          [locationId],
        )
      : null;
  const name = business?.name ?? '';
  return {
    name: outlet ? `${name} · ${outlet.name}` : name,
    outletName: outlet?.name ?? null,
    address: outlet?.address ?? business?.address ?? null,
    addressToVisit: addressToVisit(outlet, business),
    phone: outlet?.phone ?? business?.phone ?? null,
    receiptHeader: outlet?.receipt_header ?? business?.receipt_header ?? null,
    receiptFooter: outlet?.receipt_footer ?? business?.receipt_footer ?? null,
  };
}
