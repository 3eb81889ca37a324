/**
 * POST /api/v1/devices/public-profile: the whole store as the public sees it, from a device that doesn't sync. What was
 * said before counts no more. Refused with USE_SYNC while other devices of the store do.
 *
 * The page of a store that says nothing for four weeks is hidden until it does.
 */
export interface PublicProfileRequest {
  app: string;
  appVersion: string;
  business: {
    name: string | null;
    businessType?: string;
    timezone?: string;
    openingHours?: unknown;
    paymentMethods: string[];
    /** Its outlets have to be told apart, also where only one is listed. Older apps don't say so. */
    severalOutlets?: boolean;
  };
  outlets: PublicOutlet[];
}

export type PublicOutlet = { locationId: string; updatedAt: string } & (
  | { listed: false }
  /** The profile under the names of its columns, lists as the JSON that is stored. */
  | { listed: true; profile: Record<string, string | number | null>; prices: PublicPrice[] }
);

export interface PublicPrice {
  itemId: string;
  name: string;
  unit: string | null;
  /** The lowest of its variants, in whole rupiah. */
  price: number;
  /** Empty when there is only one. */
  variants: { name: string; price: number }[];
}

/** POST /api/v1/devices/public-profile/synced publishes the store by the rows that its devices share; same answer. */
/**
 * POST /api/v1/devices/public-profile/off: takes outlets off the map, from a device that doesn't sync while others do. These
 * hear of it with the shop's rows. Same answer.
 */
export interface OffMapRequest {
  locationIds: string[];
}

export interface PublicProfileAnswer {
  results: PublishedOutlet[];
}

/** LISTED: customers find it at /toko/<citySlug>/<slug>. HIDDEN: what it says of itself can't be shown. */
export type PublishedOutlet = { locationId: string; warnings: string[] } & (
  | { state: 'LISTED'; citySlug: string; slug: string }
  | { state: 'HIDDEN'; stateReason: string }
);
