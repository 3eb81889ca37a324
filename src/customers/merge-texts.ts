import { formatRupiah, groupThousands } from '../core/formats.ts';
import type { MergePreview } from './merge-customers.ts';
import type { MergeCandidate } from './merge-dialog.ts';

export const candidateDetails = ({ memberNo, phone, hasSamePhone }: MergeCandidate): string =>
  [memberNo, phone, hasSamePhone && 'nomor sama'].filter(Boolean).join(' · ');

/** What a merge does, for people who can't take it back. */
export function mergeSummary(preview: MergePreview): string[] {
  const [main, merged] = [preview.mainView.name, preview.mergedView.name];
  const hidden = hiddenThings(preview);
  return [
    `Pindah ke ${main}: ${movedThings(preview)}.`,
    `Tetap di data ${merged}: ${groupThousands(preview.completedSales)} transaksi yang sudah selesai — nota tetap di cabang asalnya, dan tampil di riwayat ${main}.`,
    `No. HP, e-mail, dan alamat ${main} yang masih kosong diisi dari ${merged}. No. member: ${preview.memberNo ?? '-'}.`,
    ...(hidden === '' ? [] : [`Tidak ikut: ${hidden}`]),
    `Data ${merged} tidak dihapus, hanya disembunyikan dari daftar dan pencarian. Penggabungan tidak bisa dibatalkan.`,
  ];
}

const hiddenThings = ({ hidden: { creditLimit, notes } }: MergePreview): string =>
  [creditLimit > 0 && `limit piutang ${formatRupiah(creditLimit)}`, notes && `catatan ${notes}`]
    .filter(Boolean)
    .join(', ');

function movedThings(preview: MergePreview): string {
  const { credit, points, openReceivables, openReceivablesAmount, openOrders, quotaGrants } = preview;
  const things = [
    credit !== 0 && `saldo ${formatRupiah(credit)}`,
    points !== 0 && `${groupThousands(points)} poin`,
    openReceivables > 0 && `${openReceivables} piutang belum lunas (${formatRupiah(openReceivablesAmount)})`,
    openOrders > 0 && `${openOrders} order / transaksi tertahan yang belum selesai`,
    quotaGrants > 0 && `${quotaGrants} paket laundry (sisa kuota)`,
  ].filter((thing) => thing !== false);
  return things.join(', ') || 'tidak ada saldo, poin, piutang, atau order terbuka';
}
