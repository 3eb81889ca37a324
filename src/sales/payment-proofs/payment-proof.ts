import { shortDateText } from '../../core/dates.ts';
import { elsewhereText } from '../../core/photos/photo-kind.ts';

/** A photo that shows that the money of one payment arrived. */
export interface PaymentProof {
  id: string;
  saleId: string;
  paymentId: string;
  /** Null when another device took the photo and this one hasn't fetched it. */
  photo: Uint8Array | null;
  storage: ProofStorage;
  /** When the photo is deleted everywhere. */
  purgeAt: string;
}

export type ProofStorage = 'device' | 'waiting' | 'server';

const proofMethods: readonly string[] = ['TRANSFER', 'QRIS_STATIC', 'EWALLET'];

/** Money that comes by these ways leaves nothing else to look at. */
export const canHaveProof = (method: string): boolean => proofMethods.includes(method);

export const proofStorageText: Readonly<Record<ProofStorage, string>> = {
  device: 'Hanya di HP ini',
  waiting: 'Menunggu dikirim ke server',
  server: 'Tersimpan juga di server',
};

export const purgeDateText = ({ purgeAt }: PaymentProof): string => shortDateText(new Date(purgeAt));

/** What a list of payments says of a proof: where its photo is, and for how long. */
export function proofSummary(proof: PaymentProof | null): string {
  if (!proof) return 'Belum ada foto bukti.';
  const fetchText = proof.storage === 'server' ? 'Ketuk untuk mengunduh' : elsewhereText;
  return `${proof.photo ? proofStorageText[proof.storage] : fetchText} · sampai ${purgeDateText(proof)}`;
}
