import { type ColumnSpec, column } from './column-spec.ts';

export const customerColumns: readonly ColumnSpec[] = [
  column(
    'nama',
    'name nama_pelanggan pelanggan customer nama_member member',
    'Teks, maks. 120 huruf',
    'Budi Santoso',
    '',
    { required: true },
  ),
  column(
    'telepon',
    'phone hp no_hp nomor_hp telp whatsapp wa no_telepon no_wa nomor_telepon handphone no_telp',
    '08xx, 62xx, atau +62xx',
    '0812-3456-7890',
    'Nomor HP dipakai untuk mengenali pelanggan; impor ulang dengan nomor sama akan memperbarui data. Disimpan dalam bentuk +62…',
    { required: true, asText: true },
  ),
  column('email', 'e_mail surel', 'Teks, maks. 120 huruf', 'budi@contoh.id', 'Boleh kosong'),
  column('alamat', 'address', 'Teks, maks. 500 huruf', 'Jl. Melati 5, Bandung', 'Boleh kosong'),
  column('catatan', 'notes note keterangan', 'Teks, maks. 2000 huruf', 'Suka pewangi lavender', 'Boleh kosong'),
  column(
    'tanggal_lahir',
    'tgl_lahir birthday birth_date ulang_tahun lahir',
    'dd/mm/yyyy',
    '17/08/1990',
    'Untuk ucapan ulang tahun. Kosong = tidak diubah',
  ),
  column(
    'grup',
    'group customer_group grup_harga kelompok golongan',
    'Teks, maks. 40 huruf',
    'GROSIR',
    'Grup harga. Boleh kosong',
  ),
  column(
    'limit_kredit',
    'credit_limit limit batas_kredit',
    'Angka tanpa Rp, boleh 500.000',
    '500000',
    'Batas piutang. Kosong = tidak diubah',
  ),
  column(
    'poin',
    'points point poin_member saldo_poin',
    'Bilangan bulat',
    '120',
    'Saldo awal poin. Impor ulang tidak menambah dua kali',
  ),
  column(
    'saldo_deposit',
    'deposit saldo store_credit saldo_member',
    'Angka tanpa Rp, boleh 50.000',
    '50000',
    'Saldo awal deposit. Impor ulang tidak menambah dua kali',
  ),
  column(
    'saldo_piutang',
    'piutang opening_balance saldo_awal_piutang hutang',
    'Angka tanpa Rp, boleh 75.000',
    '75000',
    'Piutang lama yang belum dibayar. Impor ulang tidak membuat piutang kedua',
  ),
  column(
    'jatuh_tempo',
    'due_date tempo tanggal_jatuh_tempo',
    'dd/mm/yyyy',
    '31/12/2026',
    'Untuk piutang. Boleh kosong',
  ),
];

const debtKeys = ['nama', 'telepon', 'saldo_piutang', 'jatuh_tempo'];

/** For who brings in only what customers owe. */
export const receivableColumns: readonly ColumnSpec[] = customerColumns
  .filter(({ key }) => debtKeys.includes(key))
  .map((spec) => (spec.key === 'saldo_piutang' ? { ...spec, required: true, needed: true } : spec));
