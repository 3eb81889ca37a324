interface OrderKindRules {
  /** As messages to customers name it. */
  label: string;
  /** What its numbers begin with. */
  prefix: string;
  /** Customers can follow such an order on a page of its own. */
  isTracked: boolean;
}

/** Everything that customers leave with a store of any business. A workshop's own are WORKSHOP and WARRANTY. */
export const orderKinds = {
  LAUNDRY: { label: 'Laundry', prefix: 'LDR', isTracked: true },
  CARWASH: { label: 'Cuci Kendaraan', prefix: 'CW', isTracked: true },
  WORKSHOP: { label: 'Bengkel / Servis', prefix: 'WO', isTracked: true },
  WARRANTY: { label: 'Klaim Garansi', prefix: 'WRN', isTracked: false },
  MITRA: { label: 'Jasa Panggilan', prefix: 'MT', isTracked: false },
} as const satisfies Record<string, OrderKindRules>;

export type OrderKind = keyof typeof orderKinds;

/** Work on a vehicle, paid or under warranty. */
export const isWorkshopKind = (kind: string): boolean => kind === 'WORKSHOP' || kind === 'WARRANTY';

/** An order of a kind that only later versions know is treated like any bag of laundry. */
export const orderKindRules = (kind: string): OrderKindRules =>
  Object.hasOwn(orderKinds, kind) ? orderKinds[kind as OrderKind] : orderKinds.LAUNDRY;
