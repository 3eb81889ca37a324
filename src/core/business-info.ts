import type { AppDatabase } from './database/database.ts';
import { hasMultipleStores } from './outlets.ts';
import type { Row } from './schema/contract.ts';

/** Who the business is, on receipts and in messages to customers. */
interface BusinessInfo {
  name: string;
  /** Only where customers have to tell outlets apart. */
  outletName: string | null;
  address: string | null;
  phone: string | null;
  receiptHeader: string | null;
  receiptFooter: string | null;
}

type Letterhead = Pick<Row<'locations'>, 'name' | 'address' | 'phone' | 'receipt_header' | 'receipt_footer'>;

/** What the outlet leaves open, it shares with the business. */
export function businessInfoFor(database: AppDatabase, locationId: string | null): BusinessInfo {
  const columns = 'name, address, phone, receipt_header, receipt_footer';
  const business = database.selectOne<Letterhead>(`SELECT ${columns} FROM business_profile LIMIT 1`);
  const outlet =
    locationId !== null && hasMultipleStores(database)
      ? database.selectOne<Letterhead>(`SELECT ${columns} FROM locations WHERE id = ?`, [locationId])
      : null;
  const name = business?.name ?? '';
  return {
    name: outlet ? `${name} · ${outlet.name}` : name,
    outletName: outlet?.name ?? null,
    address: outlet?.address ?? business?.address ?? null,
    phone: outlet?.phone ?? business?.phone ?? null,
    receiptHeader: outlet?.receipt_header ?? business?.receipt_header ?? null,
    receiptFooter: outlet?.receipt_footer ?? business?.receipt_footer ?? null,
  };
}
