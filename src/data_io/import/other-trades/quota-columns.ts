import { type ColumnSpec, column } from '../columns/column-spec.ts';

/** What is left of the packages that customers of a laundry have paid for. */
export const quotaColumns: readonly ColumnSpec[] = [
  column(
    'telepon',
    'phone hp no_hp nomor_hp telp whatsapp wa',
    '08xx atau +62xx',
    '0812-3456-7890',
    'Nomor HP dipakai untuk mengenali pelanggan. Pelanggan dengan nomor ini harus sudah ada',
    { required: true, asText: true },
  ),
  column(
    'nama',
    'name nama_pelanggan pelanggan customer',
    'Teks, maks. 120 huruf',
    'Budi Santoso',
    'Hanya untuk memudahkan membaca file. Boleh kosong',
  ),
  column(
    'paket',
    'nama_paket package paket_langganan',
    'Nama paket di menu Paket',
    'Langganan 30 kg',
    'Paket harus sudah dibuat di HP ini',
    { required: true },
  ),
  column(
    'sisa_kuota',
    'sisa kuota sisa_kg sisa_pcs remaining',
    'Angka (kg boleh koma: 12,5; pcs bulat)',
    '12,5',
    'Sisa kuota yang masih bisa dipakai',
    { required: true },
  ),
  column(
    'berlaku_sampai',
    'kedaluwarsa expired expiry masa_berlaku tanggal_berlaku',
    'dd/mm/yyyy',
    '31/12/2026',
    'Kosong = tanpa batas waktu',
  ),
];
