import { expect, test } from 'vitest';
import { type PaymentProof, type ProofStorage, proofSummary } from './payment-proof.ts';

const proof: PaymentProof = {
  id: 'proof',
  saleId: 'sale',
  paymentId: 'payment',
  photo: null,
  storage: 'waiting',
  purgeAt: '2026-05-06T18:00:00.000Z',
};

test.each<[ProofStorage, isHere: boolean, text: string]>([
  ['device', true, 'Hanya di HP ini'],
  ['waiting', true, 'Menunggu dikirim ke server'],
  ['server', true, 'Tersimpan juga di server'],
  ['server', false, 'Ketuk untuk mengunduh'],
  ['waiting', false, 'Foto ada di HP lain'],
])('a photo kept as "%s", on this device: %s', (storage, isHere, text) => {
  const photo = isHere ? new Uint8Array(1) : null;
  expect(proofSummary({ ...proof, storage, photo })).toBe(`${text} · sampai 7 Mei 2026`);
});
