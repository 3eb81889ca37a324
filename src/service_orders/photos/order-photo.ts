/** What the photos of an order show. */
export const orderPhotoLabels = {
  INTAKE: 'Saat terima',
  CHECK: 'Inspeksi',
  FINDING: 'Temuan',
  DONE: 'Selesai',
  PICKUP: 'Saat diambil',
} as const;

export type OrderPhotoStage = keyof typeof orderPhotoLabels;

export const isPhotoStage = (stage: string): stage is OrderPhotoStage => Object.hasOwn(orderPhotoLabels, stage);

/** A photo as the order's screen lists it; the picture itself is fetched by its id. */
export interface OrderPhoto {
  id: string;
  /** A stage that only later versions know is shown as it is. */
  stage: string;
  note: string | null;
  takenAt: string;
  /** Every device of the store can have it. */
  isOnServer: boolean;
  /** As the last sync has found it. */
  isServerInReach: boolean;
}
