import type { PhotoKind } from '../core/photos/photo-kind.ts';
import { paymentProofPhotos } from '../sales/payment-proofs/proof-photos.ts';
import { orderPhotoKind } from '../service_orders/photos/order-photo-kind.ts';

/** All photos that devices of a store share. */
export const photoKinds: readonly PhotoKind[] = [paymentProofPhotos, orderPhotoKind];
