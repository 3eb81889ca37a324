/*
 * Holds what a store begins with for each kind of business and looks it up by the key of that
 * kind. The table is plain data, with units built by two small helpers; only WORKSHOP comes
 * ready-made from the core presets. The lookup accepts own keys only, so "toString" gives null and
 * not a function inherited from `Object.prototype`. What a preset suggests is named by a module
 * key, and the labels for those keys stand in a table of their own at the end. A preset that
 * suggests another module therefore needs a label there as well.
 */
import { type BusinessPreset, type NewUnit, workshopPreset } from '../../core/config/store-presets.ts';

/**
 * For units that come whole: `counted('Botol', 'btl')` gives `{ name: 'Botol', code: 'btl',
 * fractional: false }`. Periods such as Bulan, Hari and Malam are counted too. It has to stand
 * above the table, because the table calls it while the module loads, and a `const` can't be used
 * before its line has run. Each call makes a new object, so presets share no unit, and the same
 * pair is written out wherever it is needed. Botol, for one, stands in five presets, and a new
 * code for it has to be changed in all five.
 */
const counted = (name: string, code: string): NewUnit => ({ name, code, fractional: false });
/**
 * For units that can be split, such as lengths, areas, volumes and energy. The choice is made for
 * each unit and not for each business: KOS counts Bulan but measures Kilowatt jam, and BUILDING
 * counts Sak, Batang and Lembar next to a measured Meter. Where several presets have the same
 * unit, they should use the same helper. Meter kubik is measured both in BUILDING and in KOS;
 * counted in one of them, the same code would mean whole numbers in one store and fractions in
 * another. Like `counted`, it must be defined before the table.
 */
const measured = (name: string, code: string): NewUnit => ({ name, code, fractional: true });

/** Every kind of business that begins with more than all stores have. */
const businessPresets: Readonly<Record<string, BusinessPreset>> = {
  LAUNDRY: {
    label: 'Laundry',
    summary: 'Cucian kiloan dan satuan, dengan status order, paket kuota, dan antar-jemput.',
    modulesOff: ['purchasing'],
    suggestedAddons: [{ key: 'laundry', reason: 'order cucian, paket kuota, dan antar-jemput' }],
    units: [counted('Potong', 'ptg'), counted('Pasang', 'psg'), measured('Meter persegi', 'm2')],
    categories: ['Laundry kiloan', 'Laundry satuan', 'Setrika', 'Sepatu & tas', 'Karpet & gorden'],
    receiptFooter: 'Bawa struk ini saat mengambil cucian. Periksa cucian Anda sebelum pulang.',
    tripService: 'BOTH',
    laundryPayment: 'UPFRONT',
  },
  FNB: {
    label: 'Makanan & minuman',
    summary: 'Warung, kafe, dan restoran dengan menu, meja, dan dapur.',
    modulesOff: ['purchasing'],
    units: [counted('Porsi', 'prs'), counted('Gelas', 'gls'), counted('Botol', 'btl')],
    categories: ['Makanan', 'Minuman', 'Camilan', 'Tambahan'],
    receiptFooter: 'Selamat menikmati. Terima kasih atas kunjungan Anda!',
  },
  RETAIL: {
    label: 'Toko & warung',
    summary: 'Penjualan eceran dengan barcode, stok, dan utang pelanggan.',
    suggestedAddons: [{ key: 'loyalty', reason: 'poin untuk pelanggan yang sering belanja' }],
    units: [counted('Botol', 'btl'), counted('Sachet', 'sct'), counted('Renteng', 'rtg')],
    categories: ['Sembako', 'Makanan & minuman', 'Perlengkapan rumah', 'Perawatan diri', 'Rokok'],
    receiptFooter: 'Barang yang sudah dibeli dapat ditukar dalam 1 hari dengan struk ini.',
  },
  WHOLESALE: {
    label: 'Grosir',
    summary: 'Penjualan dalam jumlah besar dengan harga bertingkat dan tempo.',
    units: [counted('Karton', 'ktn'), counted('Karung', 'krg'), counted('Bal', 'bal')],
    categories: ['Sembako', 'Makanan ringan', 'Minuman', 'Kebersihan'],
    receiptFooter: 'Periksa jumlah barang sebelum meninggalkan toko. Terima kasih!',
  },
  FASHION: {
    label: 'Pakaian & fesyen',
    summary: 'Pakaian, sepatu, dan aksesori dengan varian ukuran dan warna.',
    suggestedAddons: [{ key: 'loyalty', reason: 'poin untuk pelanggan yang sering belanja' }],
    units: [counted('Pasang', 'psg'), counted('Setel', 'stl'), counted('Kodi', 'kodi')],
    categories: ['Pakaian pria', 'Pakaian wanita', 'Pakaian anak', 'Sepatu & sandal', 'Aksesori'],
    receiptFooter: 'Tukar ukuran dalam 3 hari dengan struk ini, label belum dilepas.',
  },
  BUILDING: {
    label: 'Bahan bangunan',
    summary: 'Material, cat, dan alat dengan satuan panjang, berat, dan isi.',
    units: [
      counted('Sak', 'sak'),
      counted('Batang', 'btg'),
      counted('Lembar', 'lbr'),
      measured('Meter', 'm'),
      measured('Meter kubik', 'm3'),
    ],
    categories: ['Semen & pasir', 'Besi & kayu', 'Cat', 'Pipa & listrik', 'Alat & paku'],
    receiptFooter: 'Barang yang sudah dipotong atau dicampur tidak dapat dikembalikan.',
  },
  CARWASH: {
    label: 'Cuci kendaraan',
    summary: 'Cuci motor dan mobil dengan antrean, data plat nomor, dan komisi petugas.',
    modulesOff: ['purchasing'],
    suggestedAddons: [{ key: 'loyalty', reason: 'poin untuk pelanggan yang sering datang' }],
    units: [counted('Botol', 'btl')],
    categories: ['Cuci motor', 'Cuci mobil', 'Poles & detailing', 'Minuman & camilan'],
    receiptFooter: 'Periksa kendaraan Anda sebelum meninggalkan lokasi. Terima kasih!',
    laundryPayment: 'AT_PICKUP',
  },
  WORKSHOP: workshopPreset,
  SALON: {
    label: 'Salon & perawatan',
    summary: 'Janji temu, paket perawatan, dan komisi terapis.',
    suggestedAddons: [{ key: 'loyalty', reason: 'poin untuk pelanggan tetap' }],
    units: [counted('Botol', 'btl'), counted('Tube', 'tube'), counted('Sachet', 'sct')],
    categories: ['Rambut', 'Wajah', 'Kuku', 'Pijat & spa', 'Produk perawatan'],
    receiptFooter: 'Terima kasih. Sampai jumpa di perawatan berikutnya!',
  },
  PET: {
    label: 'Hewan peliharaan',
    summary: 'Grooming, penitipan, dan penjualan kebutuhan hewan.',
    suggestedAddons: [{ key: 'inventory_advanced', reason: 'tanggal kedaluwarsa pakan dan obat' }],
    units: [counted('Kaleng', 'klg'), counted('Sachet', 'sct'), counted('Karung', 'krg')],
    categories: ['Pakan', 'Pasir & kandang', 'Obat & vitamin', 'Aksesori', 'Grooming', 'Penitipan'],
    receiptFooter: 'Terima kasih sudah mempercayakan hewan kesayangan Anda.',
  },
  JASTIP: {
    label: 'Jasa titip',
    summary: 'Titipan belanja per perjalanan, dengan uang muka dan ongkos kirim.',
    modulesOff: ['purchasing'],
    units: [counted('Pasang', 'psg'), counted('Botol', 'btl')],
    categories: ['Makanan', 'Kosmetik', 'Pakaian & tas', 'Ongkos jastip'],
    receiptFooter: 'Barang titipan yang sudah dibelikan tidak dapat dibatalkan.',
  },
  CATERING: {
    label: 'Katering',
    summary: 'Pesanan makanan untuk acara dan langganan harian.',
    modulesOff: ['purchasing'],
    units: [counted('Porsi', 'prs'), counted('Kotak', 'ktk'), counted('Tampah', 'tmph')],
    categories: ['Nasi kotak', 'Prasmanan', 'Tumpeng', 'Kue & camilan', 'Minuman'],
    receiptFooter: 'Sebaiknya dinikmati dalam 4 jam setelah diterima. Terima kasih!',
  },
  KOS: {
    label: 'Kos & kontrakan',
    summary: 'Kamar, penghuni, dan tagihan bulanan.',
    modulesOff: ['inventory', 'purchasing', 'promotions'],
    units: [counted('Bulan', 'bln'), measured('Kilowatt jam', 'kwh'), measured('Meter kubik', 'm3')],
    categories: ['Sewa kamar', 'Listrik & air', 'Layanan tambahan', 'Denda'],
    receiptFooter: 'Simpan struk ini sebagai bukti pembayaran sewa.',
  },
  IURAN: {
    label: 'Iuran & kas',
    summary: 'Iuran warga, sekolah, atau komunitas, dengan laporan kas yang terbuka.',
    modulesOff: ['inventory', 'purchasing', 'promotions'],
    units: [counted('Bulan', 'bln')],
    categories: ['Iuran wajib', 'Iuran sukarela', 'Kegiatan'],
    receiptFooter: 'Simpan struk ini sebagai bukti pembayaran iuran.',
  },
  UTANG: {
    label: 'Buku utang',
    summary: 'Catatan utang dan piutang dengan pengingat.',
    modulesOff: ['inventory', 'purchasing', 'promotions'],
    units: [],
    categories: ['Barang', 'Jasa'],
    receiptFooter: 'Simpan struk ini sebagai bukti pembayaran.',
  },
  RENTAL: {
    label: 'Penyewaan',
    summary: 'Sewa kendaraan dan alat dengan jaminan, jadwal, dan denda.',
    modulesOff: ['purchasing'],
    units: [counted('Jam', 'jam'), counted('Hari', 'hari'), counted('Set', 'set')],
    categories: ['Sewa', 'Perlengkapan', 'Antar-jemput', 'Denda & kerusakan'],
    receiptFooter: 'Kembalikan tepat waktu agar tidak kena denda. Simpan struk ini.',
  },
  LODGING: {
    label: 'Penginapan',
    summary: 'Kamar dan tamu, dari pemesanan sampai keluar.',
    modulesOff: ['purchasing'],
    units: [counted('Malam', 'mlm'), counted('Porsi', 'prs')],
    categories: ['Kamar', 'Makanan & minuman', 'Layanan tambahan'],
    receiptFooter: 'Terima kasih sudah menginap. Sampai jumpa kembali!',
  },
  MITRA: {
    label: 'Servis panggilan',
    summary: 'Teknisi yang datang ke pelanggan, dengan jadwal, aset, dan kontrak.',
    units: [counted('Titik', 'ttk'), counted('Set', 'set'), measured('Meter', 'm')],
    categories: ['Jasa servis', 'Pemasangan', 'Suku cadang', 'Biaya kunjungan'],
    receiptFooter: 'Garansi servis 30 hari untuk keluhan yang sama. Simpan struk ini.',
  },
};

/** Null for a business that begins with what all stores have, such as a bakery. */
export const businessPreset = (businessType: string): BusinessPreset | null =>
  (Object.hasOwn(businessPresets, businessType) && businessPresets[businessType]) || null;

/** What the modules that a preset suggests are called. */
export const moduleLabels: Readonly<Record<string, string>> = {
  workshop: 'Bengkel',
  laundry: 'Laundry',
  loyalty: 'Poin & hadiah',
  inventory_advanced: 'Lot & kedaluwarsa',
};
