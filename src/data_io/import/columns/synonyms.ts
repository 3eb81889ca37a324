import type { ImportKind } from './column-spec.ts';

/** More titles that other apps give their columns, by the key of ours. */
const synonyms: Readonly<Record<ImportKind, Readonly<Record<string, string>>>> = {
  products: {
    nama: 'item_name product_name nama_item nama_produk_jasa items product products nama_artikel',
    jenis: 'item_type product_type jenis_produk tipe_produk',
    kategori:
      'category_name nama_kategori kategori_item item_category product_category kelompok_barang golongan_barang',
    satuan: 'unit_name nama_satuan satuan_dasar base_unit uom_name unit_of_measure',
    harga_jual:
      'selling_price sale_price base_price harga_jual_satuan retail_price unit_price harga_eceran harga_ecer price_per_item',
    harga_modal:
      'cost capital_price purchase_price buying_price harga_pokok harga_dasar cogs average_cost harga_beli_satuan harga_kulakan',
    sku: 'sku_code kode_sku item_code product_code kode_item kode_artikel item_sku',
    barcode: 'barcode_number no_barcode nomor_barcode kode_barcode gtin',
    stok_awal:
      'in_stock stock_qty quantity current_stock stok_tersedia sisa_stok stock_on_hand on_hand stok_akhir available_stock jumlah sisa',
  },
  customers: {
    nama: 'customer_name nama_customer nama_konsumen konsumen full_name nama_lengkap contact_name nama_kontak',
    telepon:
      'mobile_number phone_number mobile telephone contact_number cell_phone no_handphone nomor_handphone nomor_whatsapp no_whatsapp nomor_ponsel no_ponsel telp_wa hp_wa no_hp_wa',
    email: 'email_address alamat_email',
    alamat: 'full_address alamat_lengkap street_address address_line domisili',
    catatan: 'remarks memo comment comments',
    tanggal_lahir: 'date_of_birth dob birthdate tanggal_ulang_tahun tgl_ultah',
    grup: 'customer_group_name customer_type tipe_pelanggan kategori_pelanggan membership_level level_member tier',
    limit_kredit: 'credit_limit_amount plafon plafon_kredit batas_piutang',
    poin: 'loyalty_points reward_points total_points jumlah_poin sisa_poin point_balance',
    saldo_deposit: 'deposit_balance prepaid_balance saldo_titipan',
    saldo_piutang:
      'sisa_piutang total_piutang outstanding outstanding_balance receivable accounts_receivable amount_due sisa_tagihan total_hutang sisa_hutang unpaid_amount utang',
    jatuh_tempo: 'due tanggal_tempo tgl_jatuh_tempo payment_due_date',
  },
  quota: {},
};

export const synonymsOf = (kind: ImportKind, key: string): readonly string[] => synonyms[kind][key]?.split(' ') ?? [];

/** What goods are sold at, unless another column says that. Nothing is guessed by their words: "Kode Part" has one, too. */
export const plainPrices: readonly string[] =
  'harga_barang harga_produk harga_part harga_sparepart harga_normal harga_toko'.split(' ');

/** Titles over what goods cost, for who may not know it. */
export const costTitles: readonly string[] = [
  'harga_modal',
  'cost_price',
  'hpp',
  'modal',
  'harga_beli',
  ...synonymsOf('products', 'harga_modal'),
];

const labels: Readonly<Record<ImportKind, Readonly<Record<string, string>>>> = {
  products: { nama: 'Nama produk', sku: 'SKU' },
  customers: {
    nama: 'Nama pelanggan',
    telepon: 'Nomor HP',
    email: 'E-mail',
    grup: 'Grup harga',
    limit_kredit: 'Limit piutang',
  },
  quota: { nama: 'Nama pelanggan', telepon: 'Nomor HP' },
};

/** What a column is called on screens: "Harga jual". */
export function columnLabel(kind: ImportKind, key: string): string {
  const words = key.replaceAll('_', ' ');
  return labels[kind][key] ?? words.charAt(0).toUpperCase() + words.slice(1);
}
