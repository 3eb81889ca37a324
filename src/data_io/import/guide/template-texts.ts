/** How a file is filled in and brought in. */
export const steps = [
  'Unduh templat di layar Panduan impor (Excel .xlsx atau CSV).',
  'Isi di Excel atau Google Sheets: satu baris = satu data. Baris judul (baris 1) jangan diubah. Baris contoh boleh ditimpa atau dihapus.',
  'Simpan sebagai .xlsx, atau .csv (pemisah koma atau titik koma, UTF-8).',
  'Di HP: Pengaturan → Backup & ekspor data → Pindah dari aplikasi lain → Pilih file. Data aplikasi lain: ekspor dulu ke Excel atau CSV, lalu pilih file itu langsung.',
  'Pasangkan kolom: bila judul kolom file berbeda dari templat, pilih kolom Kovani untuk tiap kolom file. Yang tidak perlu, pilih Tidak dipakai. Pasangan ini diingat untuk impor berikutnya.',
  'Cek pratinjau: berapa data baru, diperbarui, tidak berubah, dan baris yang salah (dengan nomor barisnya).',
  'Perbaiki baris yang salah di file, lalu pilih file lagi. Tombol Simpan aktif bila semua baris benar.',
  'Simpan: semua data masuk sekaligus (kalau gagal, tidak ada yang tersimpan) lalu ikut sinkron ke HP / komputer lain.',
] as const;

export const rules = [
  'File yang sama aman diimpor lagi: data tidak menjadi dobel.',
  'Pelanggan dikenali dari nomor HP.',
  'Jasa & sparepart dikenali dari SKU, lalu barcode, lalu nama.',
  'Sel kosong = data yang sudah tersimpan tidak diubah.',
  'Angka boleh ditulis 15000, 15.000, atau Rp 15.000; koma untuk desimal, mis. 2,5.',
  'Tanggal ditulis dd/mm/yyyy, mis. 31/12/2026.',
  'Baris judul kolom harus ada di 15 baris pertama.',
  'Maksimal 5.000 baris per file.',
] as const;

/** What often goes wrong, and what to do about it. */
export const commonErrors = [
  ['Nomor HP rusak oleh Excel (mis. 8,12E+11)', 'Ubah kolom telepon ke format Teks, lalu ketik ulang nomornya.'],
  ['Nomor HP tidak valid', 'Tulis lengkap dengan 08, 62, atau +62 di depan.'],
  ['Nomor HP sama dengan baris lain', 'Sisakan satu baris untuk tiap nomor.'],
  ['Angka bukan angka', 'Hapus huruf dan tanda lain dari selnya; cukup 15000.'],
  ['Angka membingungkan (15,000)', 'Tulis 15000 atau 15.000.'],
  ['Tanggal tidak dikenal', 'Tulis dd/mm/yyyy, mis. 31/12/2026.'],
  ['Jenis tidak dikenal', 'Isi jasa atau part.'],
  ['SKU atau barcode dipakai dua kali', 'Beri kode yang berbeda, atau kosongkan salah satunya.'],
  ['Stok awal harus bilangan bulat', 'Isi angka bulat, atau pakai satuan seperti kg dan liter.'],
  ['Kolom wajib belum dipasangkan', 'Pilih kolom file yang berisi data itu di layar Pasangkan kolom.'],
  ['File .xls belum bisa dibaca', 'Buka di Excel / Google Sheets, lalu simpan sebagai .xlsx atau .csv.'],
] as const;
