import type { RequestContext } from '../../../core/request-context.ts';
import type { ColumnSpec, ImportKind } from '../columns/column-spec.ts';
import { columnsOfStep, mayImport } from '../import-steps.ts';
import { tradeOf } from '../other-trades/trade.ts';
import { guideTextsOf } from '../other-trades/trade-columns.ts';

/** What can be brought in of one kind, and how its file looks. */
export interface GuideSection {
  kind: ImportKind;
  label: string;
  description: string;
  columns: readonly ColumnSpec[];
  /** Goods for the template, where they are others than a workshop's. */
  goods?: Readonly<Record<string, string>>;
}

const descriptions: Readonly<Record<ImportKind, Pick<GuideSection, 'label' | 'description'>>> = {
  products: {
    label: 'Jasa & sparepart',
    description:
      'Jasa servis (satu harga atau per jenis kendaraan) dan sparepart dengan SKU / barcode, harga, dan stok awal.',
  },
  customers: {
    label: 'Pelanggan',
    description:
      'Nama, nomor HP, e-mail, alamat, catatan, tanggal lahir, grup harga, limit piutang, poin member, saldo deposit, piutang. Nomor HP wajib diisi dan dipakai untuk mengenali pelanggan: nomor yang sama = data diperbarui, tidak dobel.',
  },
  quota: {
    label: 'Sisa kuota paket',
    description:
      'Sisa kuota paket langganan pelanggan (kg / pcs) dari aplikasi lama, dengan tanggal berlaku. Pelanggan (dicari dari nomor HP) & paket harus sudah ada.',
  },
};

export const guideSection = (context: RequestContext, kind: ImportKind): GuideSection => ({
  kind,
  ...descriptions[kind],
  ...(kind === 'products' && guideTextsOf(tradeOf(context.database))),
  columns: columnsOfStep(context, kind).columns,
});

/** For the kinds that the user may bring in. */
export const loadImportGuide = (context: RequestContext): GuideSection[] =>
  (['products', 'customers', 'quota'] as const)
    .filter((kind) => mayImport(context, kind))
    .map((kind) => guideSection(context, kind));
