import { businessInfoFor } from '../core/business-info.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { orderCustomer } from './order-customer.ts';
import { getVisibleOrder } from './order-guards.ts';
import { orderKindRules } from './order-kinds.ts';
import { addServiceOrderEvent, type ServiceOrder } from './order-records.ts';
import { ensureTrackCode, orderTrackLink } from './track-link.ts';
import { workshopDetails } from './workshop-details.ts';

/** Writes to a customer where the order can be followed. Without a phone the message is there to be shared. */
export function prepareTrackLinkMessage(
  context: RequestContext,
  orderId: string,
): { text: string; phone: string | null } {
  const { database } = context;
  return runInTransaction(database, () => {
    const order = getVisibleOrder(context, orderId);
    if (!orderKindRules(order.kind).isTracked) {
      throw invalidError('Tautan lacak hanya untuk order laundry, cuci kendaraan, dan bengkel');
    }
    const link = orderTrackLink(context, ensureTrackCode(database, order));
    if (!link) throw invalidError('Alamat web toko belum diketahui. Sambungkan perangkat ke server dulu.');
    const { greeting, phone } = orderCustomer(database, order);
    const { received, invitation } = trackTexts(order, businessInfoFor(database, order.location_id).name);
    if (phone) {
      const note = `Tautan lacak dikirim ke ${phone}`;
      addServiceOrderEvent(context, orderId, { at: nowIso(), channel: 'WHATSAPP', note });
    }
    return { text: [greeting, received, `${invitation}: ${link}`, 'Terima kasih.'].join('\n'), phone };
  });
}

function trackTexts(order: ServiceOrder, store: string): { received: string; invitation: string } {
  const { kind, number } = order;
  const { plate } = workshopDetails(order);
  const numbered = `dengan nomor order *${number}*`;
  if (kind === 'WORKSHOP') {
    const what = plate ? `Kendaraan *${plate}*` : 'Servis Anda';
    return {
      received: `${what} ${numbered} sudah kami terima di ${store}.`,
      invitation: 'Cek status servis, foto & estimasi di sini',
    };
  }
  if (kind === 'CARWASH') {
    return {
      received: `Kendaraan ${plate && `${plate} `}${numbered} sudah masuk antrean di ${store}.`,
      invitation: 'Cek posisi antrean & status kendaraan di sini',
    };
  }
  return {
    received: `Cucian Anda ${numbered} sudah kami terima di ${store}.`,
    invitation: 'Cek status cucian kapan saja di sini',
  };
}
