import type { PhotoKind } from '../../core/photos/photo-kind.ts';
import { requireOwnOutletSale } from '../document-outlet.ts';

export const paymentProofPhotos: PhotoKind<'payment_proofs'> = {
  table: 'payment_proofs',
  serverPath: "'/api/v1/photos/payment'",
  mayBeSent: 'cloud = 1',
  keptUntil: 'purge_at',
  refusedKey: 'payment_proof_upload_skip',
  requireAccess(context, { sale_id }) {
    requireOwnOutletSale(context, sale_id);
  },
};
