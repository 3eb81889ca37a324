import { pricedVehicleTypes, type VehicleType, vehicleTypeLabels } from '../../../core/config/vehicle-types.ts';
import type { WorkshopMode } from '../../../core/identity.ts';
import { type ColumnSpec, column } from './column-spec.ts';

/** "harga_mobil_kecil" */
export const vehiclePriceKey = (type: VehicleType): string =>
  `harga_${vehicleTypeLabels[type].toLowerCase().replaceAll(' ', '_')}`;

export const vehiclePriceKeys: readonly string[] = pricedVehicleTypes('BOTH').map(vehiclePriceKey);

const examplePrices: Partial<Record<VehicleType, string>> = { MOTOR: '15000', CAR_SMALL: '40000', CAR_BIG: '50000' };

/** What a workshop of this kind has in its catalogue. Not everybody may know what goods cost it. */
export const catalogueColumns = (mode: WorkshopMode, showsCost: boolean): ColumnSpec[] => [
  column(
    'nama',
    'name nama_produk produk nama_barang barang item nama_layanan layanan nama_menu menu jasa',
    'Teks, maks. 120 huruf',
    'Ganti oli mesin',
    'Nama yang sama = data itu diperbarui',
    { required: true },
  ),
  column(
    'jenis',
    'type tipe jenis_item',
    'jasa / part',
    'jasa',
    'jasa = jasa servis, part = sparepart (berstok). Tanpa kolom ini, data baru = part',
  ),
  column(
    'kategori',
    'category kategori_produk grup_produk',
    'Teks, maks. 60 huruf',
    '',
    'Kategori yang belum ada dibuat otomatis. Kosong = tanpa kategori / tidak diubah',
  ),
  column(
    'harga_jual',
    'sell_price harga price harga_satuan',
    'Angka tanpa Rp, boleh 15.000',
    '',
    'Jasa: satu harga atau isi harga per jenis. Part: wajib',
    { needed: true },
  ),
  ...pricedVehicleTypes(mode).map((type) =>
    column(
      vehiclePriceKey(type),
      '',
      'Angka tanpa Rp',
      examplePrices[type] ?? '',
      `Harga untuk ${vehicleTypeLabels[type]}. Isi kolom harga per jenis ATAU harga_jual`,
    ),
  ),
  column(
    'satuan',
    'unit uom',
    'kg / pcs / pak / box / botol / liter …',
    '',
    'kilo = kg, buah = pcs. Satuan yang belum ada dibuat otomatis',
  ),
  ...(showsCost
    ? [
        column(
          'harga_modal',
          'cost_price hpp modal harga_beli',
          'Angka tanpa Rp, boleh 12.000',
          '',
          'Kosong = 0 / tidak diubah. Barang yang sudah pernah dijual atau dibeli memakai rata-rata stok',
        ),
      ]
    : []),
  column(
    'sku',
    'kode kode_barang kode_produk plu',
    'Teks, maks. 40 huruf',
    '',
    'Harus unik. SKU yang sudah ada = produk itu diperbarui',
    { asText: true },
  ),
  column('barcode', 'kode_batang ean upc', 'Teks, maks. 40 huruf', '', 'Harus unik', { asText: true }),
  column(
    'stok_awal',
    'stock stok qty jumlah_stok',
    'Angka (koma untuk kg: 2,5)',
    '',
    'Hanya untuk barang baru / belum punya riwayat stok; masuk sebagai "Stok awal" di cabang HP ini',
  ),
];
