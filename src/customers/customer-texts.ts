import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { type DayKey, shortDateText } from '../core/dates.ts';
import { formatRupiah } from '../core/formats.ts';
import type { ListedCustomer } from './customer-list.ts';
import type { CustomerSaleRow } from './purchase-history.ts';

/** "M04718263 · 0812-3456-7890 · saldo Rp50.000", below a name in the list. */
export const customerDetails = ({ memberNo, phone, credit, samePhoneAs }: ListedCustomer): string =>
  [memberNo, phone, credit > 0 && `saldo ${formatRupiah(credit)}`, samePhoneAs && `nomor sama dengan ${samePhoneAs}`]
    .filter(Boolean)
    .join(' · ');

/** What stands below the number of a sale in the history of who bought it. */
export function purchaseDetails(sale: CustomerSaleRow): string {
  const { at, locationName, mergedFromName, methods, isVoided, refundedTotal, dueAmount } = sale;
  return [
    shortDateText(new Date(at)),
    locationName,
    mergedFromName && `atas nama ${mergedFromName}`,
    [...new Set(methods.map(paymentMethodLabel))].join(' + '),
    isVoided && 'dibatalkan',
    refundedTotal > 0 && `diretur ${formatRupiah(refundedTotal)}`,
    !isVoided && dueAmount > 0 && `sisa ${formatRupiah(dueAmount)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** "31 Mei 1990"; what isn't a day is shown as it was stored. */
export function birthDateText(birthDate: DayKey): string {
  const day = new Date(`${birthDate}T00:00`);
  return Number.isNaN(day.getTime()) ? birthDate : shortDateText(day);
}

/** "31 Mei" */
export const birthdayText = (birthDate: DayKey): string => birthDateText(birthDate).replace(/ \d{4}$/, '');
