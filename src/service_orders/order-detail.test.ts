import { expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { getServiceOrderDetail } from './order-detail.ts';
import { addServiceOrderEvent } from './order-records.ts';

test('an order tells everything about itself, but to a mechanic no phone number, address or amount', () => {
  const store = openWorkshop();
  const [phone, address] = ['0812 3456 7890 (istri)', 'Jl. Melati 1'];
  const id = addOrder(store, { customer_id: addCustomer(store, 'Siti', { phone, address }) });
  addOrderLine(store, id);
  addServiceOrderEvent(store.context, id, { at: '2026-01', note: 'DP diterima Rp 50.000 (Tunai)' });
  addServiceOrderEvent(store.context, id, {
    at: '2026-02',
    note: `Tautan dikirim ke pelanggan ke ${phone}`,
    channel: 'WHATSAPP',
  });
  const seen = () => {
    const { summary, customerAddress, events, payment } = getServiceOrderDetail(store.context, id);
    return {
      phone: summary.customerPhone,
      customerAddress,
      notes: events.map(({ note }) => note),
      due: payment.dueAmount,
    };
  };
  expect(seen()).toEqual({
    phone,
    customerAddress: address,
    notes: [`Tautan dikirim ke pelanggan ke ${phone}`, 'DP diterima Rp 50.000 (Tunai)'],
    due: 50_000,
  });
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(seen()).toEqual({
    phone: expect.not.stringContaining('3456'),
    customerAddress: '•••',
    notes: ['Tautan dikirim ke pelanggan ke •••', 'DP diterima Rp••• (Tunai)'],
    due: 50_000,
  });
});

test('an order is open to its outlet, and on its way to the next one to both', async () => {
  const store = openWorkshop();
  const { database } = store;
  const [here, there] = [currentLocationId(database), addOutlet(store, 'Cimahi')];
  const id = addOrder(store, { location_id: there });
  expect(getServiceOrderDetail(store.context, id)).toMatchObject({
    otherBranchNotice: expect.stringContaining('cabang Cimahi'),
    pendingTransfer: null,
  });
  workAs(store, addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify([here]) }));
  const open = () => getServiceOrderDetail(store.context, id);
  const refusal = { code: 'OTHER_OUTLET', message: 'Order ini milik cabang Cimahi, ambil di sana' };
  expect(open).toThrow(expect.objectContaining(refusal));
  const { serviceOrders, workshop } = store.call;
  for (const told of [
    serviceOrders.loadPickupBill(id, { discount: null, useQuota: true }),
    serviceOrders.sendPickupNotice(id),
    serviceOrders.prepareTrackLinkMessage(id),
    workshop.prepareEstimateSending(id, false),
  ]) {
    await expect(told).rejects.toMatchObject(refusal);
  }
  const stamps = { sent_at: '', created_at: '', updated_at: '' };
  insertRow(database, 'service_order_transfers', {
    id: 't',
    order_id: id,
    from_location_id: there,
    to_location_id: here,
    reason: 'Penuh',
    paid_state: '',
    ...stamps,
  });
  expect(open().pendingTransfer).toEqual({
    id: 't',
    reason: 'Penuh',
    target: 'Toko Utama',
    canAccept: true,
    canCancel: false,
  });
});
