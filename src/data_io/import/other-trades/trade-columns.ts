import { vehiclePriceKeys } from '../columns/catalogue-columns.ts';
import { type ColumnSpec, column } from '../columns/column-spec.ts';
import { laundryIcons } from './laundry-service.ts';
import type { Trade } from './trade.ts';

interface TradeTexts {
  description: string;
  /** What it has in the place of a workshop's prices by vehicle. */
  own: readonly ColumnSpec[];
  /** Where the other columns read otherwise. */
  changed: Readonly<Record<string, Partial<ColumnSpec>>>;
  /** The goods in its template. */
  goods: Readonly<Record<string, string>>;
}

const texts: Readonly<Partial<Record<Trade, TradeTexts>>> = {
  laundry: {
    description:
      'Layanan per kg atau pcs dengan harga express, minimum, dan estimasi selesai, dan barang dengan SKU / barcode, harga, dan stok awal.',
    own: [
      column('harga_express', 'express express_price', 'Angka tanpa Rp', '12000', 'Hanya untuk layanan'),
      column(
        'ikon',
        'icon',
        laundryIcons.join(' / '),
        'kiloan',
        'Hanya untuk layanan. Kosong = kiloan (kg) atau satuan (pcs)',
      ),
      column('minimum', 'minimal min_qty', 'Angka (koma untuk kg: 2,5)', '3', 'Hanya untuk layanan. 0 = tanpa minimum'),
      column(
        'estimasi_jam',
        'estimasi estimate_hours',
        '1–1440',
        '48',
        'Hanya untuk layanan: berapa jam sampai selesai',
      ),
    ],
    changed: {
      nama: { example: 'Cuci setrika' },
      jenis: { note: 'jasa = layanan, part = barang (berstok). Tanpa kolom ini, data baru = jasa' },
      harga_jual: { example: '7000', note: 'Wajib untuk data baru' },
      satuan: { example: 'kg', note: 'Layanan: kg atau pcs. Barang: satuan yang belum ada dibuat otomatis' },
    },
    goods: { nama: 'Deterjen 1 liter', kategori: 'Deterjen' },
  },
  restaurant: {
    description: 'Menu dengan variannya, dan barang dengan SKU / barcode, harga, dan stok awal.',
    own: [
      column(
        'varian',
        'variant nama_varian variant_name',
        'Teks, maks. 60 huruf',
        'Panas',
        'Satu baris untuk tiap varian. Kosong = tanpa varian / tidak diubah',
      ),
    ],
    changed: {
      nama: { example: 'Kopi susu' },
      jenis: {
        hint: 'menu / part / jasa',
        example: 'menu',
        note: 'menu = tanpa hitung stok, part = barang (berstok). Tanpa kolom ini, data baru = menu',
      },
      harga_jual: { example: '18000', note: 'Wajib untuk data baru' },
    },
    goods: { nama: 'Air mineral 600 ml', kategori: 'Minuman' },
  },
};

/** The columns of a workshop as this trade has them. */
export function columnsOfTrade(trade: Trade, workshop: readonly ColumnSpec[]): readonly ColumnSpec[] {
  const { own, changed } = texts[trade] ?? {};
  if (!own) return workshop;
  return workshop
    .filter(({ key }) => !vehiclePriceKeys.includes(key))
    .flatMap((spec) => [{ ...spec, ...changed?.[spec.key] }, ...(spec.key === 'harga_jual' ? own : [])]);
}

/** What its guide and its template say; nothing for a workshop, whose words stand there. */
export const guideTextsOf = (trade: Trade) => {
  const own = texts[trade];
  return own && { label: 'Produk & layanan', description: own.description, goods: own.goods };
};
