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
export const workshopKinds: readonly string[] = ['WORKSHOP', 'WARRANTY'] satisfies OrderKind[];

export const isWorkshopKind = (kind: string): boolean => workshopKinds.includes(kind);

/** The same for queries: `kind IN ${workshopKindsSql}`. */
export const workshopKindsSql = `('${workshopKinds.join("', '")}')`;

/** An order of a kind that only later versions know is treated like any bag of laundry. */
export const orderKindRules = (kind: string): OrderKindRules =>
  Object.hasOwn(orderKinds, kind) ? orderKinds[kind as OrderKind] : orderKinds.LAUNDRY;
