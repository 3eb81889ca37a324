import { liveVariant } from '../../catalog/product-records.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';

/** One sheet of the export that people read, with a row for each row of its first table. */
export interface DataSheet {
  file: `${string}.xlsx`;
  title: string;
  /** Headers, and the SQL of what stands below them. By its "ID" a row is known when the sheet comes back. */
  columns: Readonly<Record<string, string>>;
  from: string;
  /** The first table's name within `from`. */
  row: string;
  where?: string;
}

const quantity = (column: string): string => `${column} / 1000.0`;
const yesOrNo = (column: string): string => `iif(${column}, 'ya', 'tidak')`;
/** The user "u" and the outlet "o" of a document. */
const byWhomAndWhere = (row: string): string =>
  `LEFT JOIN users u ON u.id = ${row}.user_id LEFT JOIN locations o ON o.id = ${row}.location_id`;

export const dataSheets: readonly DataSheet[] = [
  {
    file: 'pelanggan.xlsx',
    title: 'Pelanggan',
    row: 'c',
    from: 'customers c',
    where: 'c.deleted_at IS NULL AND c.merged_into IS NULL',
    columns: {
      Kode: 'c.code',
      Nama: 'c.name',
      Telepon: 'c.phone',
      Email: 'c.email',
      Alamat: 'c.address',
      'Tanggal lahir': 'c.birth_date',
      Grup: 'c.customer_group',
      Poin: `(SELECT coalesce(sum(l.points), 0) FROM loyalty_ledger l
        WHERE l.customer_id = c.id OR l.customer_id IN (SELECT m.id FROM customers m WHERE m.merged_into = c.id))`,
      Catatan: 'c.notes',
      Terdaftar: 'c.created_at',
      ID: 'c.id',
    },
  },
  {
    file: 'produk.xlsx',
    title: 'Produk & layanan',
    row: 'v',
    from: `item_variants v JOIN items i ON i.id = v.item_id
      LEFT JOIN categories k ON k.id = i.category_id LEFT JOIN units u ON u.id = i.unit_id`,
    where: liveVariant,
    columns: {
      Nama: 'i.name',
      Varian: 'v.name',
      Jenis: 'i.item_type',
      Kategori: 'k.name',
      Satuan: 'u.name',
      SKU: 'v.sku',
      Barcode: 'v.barcode',
      'Harga jual': 'v.sell_price',
      'Harga modal': 'v.cost_price',
      'Stok minimum': quantity('i.min_stock_milli'),
      Diarsipkan: yesOrNo('i.archived OR v.archived'),
      ID: 'v.id',
    },
  },
  {
    file: 'stok.xlsx',
    title: 'Stok per cabang',
    row: 's',
    from: `stock_levels s JOIN item_variants v ON v.id = s.variant_id JOIN items i ON i.id = v.item_id
      JOIN locations o ON o.id = s.location_id`,
    columns: {
      Cabang: 'o.name',
      Nama: 'i.name',
      Varian: 'v.name',
      SKU: 'v.sku',
      Stok: quantity('s.on_hand_milli'),
      'Modal rata-rata': 's.avg_cost',
    },
  },
  {
    file: 'penjualan.xlsx',
    title: 'Penjualan (per nota)',
    row: 's',
    from: `sales s LEFT JOIN customers c ON c.id = s.customer_id ${byWhomAndWhere('s')}`,
    columns: {
      Nomor: 's.number',
      Waktu: 's.at',
      Cabang: 'o.name',
      Kasir: 'u.name',
      Pelanggan: 'c.name',
      Status: 's.status',
      Pembayaran: 's.payment_status',
      Subtotal: 's.subtotal',
      Diskon: 's.discount_total',
      Pajak: 's.tax_total',
      Total: 's.grand_total',
      Dibayar: 's.paid_total',
      'Belum dibayar': 's.due_amount',
      Diretur: 's.refunded_total',
      // What the sale keeps itself is what the goods seemed to cost while it was made.
      Modal: '(SELECT total(round(l.cost_snapshot * l.qty_milli / 1000.0)) FROM sale_items l WHERE l.sale_id = s.id)',
      Catatan: 's.note',
    },
  },
  {
    file: 'penjualan_item.xlsx',
    title: 'Penjualan (per barang)',
    row: 'l',
    from: 'sale_items l JOIN sales s ON s.id = l.sale_id',
    columns: {
      Nomor: 's.number',
      Waktu: 's.at',
      Status: 's.status',
      Nama: 'l.name_snapshot',
      SKU: 'l.sku',
      Jumlah: quantity('l.qty_milli'),
      'Harga satuan': 'l.unit_price',
      Diskon: 'l.line_discount + l.cart_discount_share',
      Pajak: 'l.tax',
      Total: 'l.total',
      Modal: 'l.cost_snapshot',
      'Jumlah diretur': quantity('l.refunded_qty_milli'),
    },
  },
  {
    file: 'order_layanan.xlsx',
    title: 'Order layanan (laundry, bengkel, servis, cuci kendaraan)',
    row: 's',
    from: `service_orders s LEFT JOIN customers c ON c.id = s.customer_id
      LEFT JOIN users u ON u.id = s.assignee_user_id LEFT JOIN locations o ON o.id = s.location_id`,
    columns: {
      Nomor: 's.number',
      Jenis: 's.kind',
      Cabang: 'o.name',
      Pelanggan: 'c.name',
      Status: 's.status',
      Diterima: 's.received_at',
      Dijanjikan: 's.promised_at',
      Siap: 's.ready_at',
      Diambil: 's.picked_up_at',
      Petugas: 'u.name',
      Estimasi: 's.estimate_total',
      'Uang muka': 's.deposit_amount',
      Catatan: 's.note',
    },
  },
  {
    file: 'kendaraan.xlsx',
    title: 'Kendaraan',
    row: 'v',
    from: 'vehicles v LEFT JOIN customers c ON c.id = v.customer_id',
    where: 'v.deleted_at IS NULL',
    columns: {
      Plat: 'v.plate',
      Jenis: 'v.type',
      Merek: 'v.brand',
      Model: 'v.model',
      Tahun: 'v.year',
      Warna: 'v.color',
      Pemilik: 'c.name',
      Telepon: 'c.phone',
      Kilometer: 'v.odometer',
      'No. rangka': 'v.vin',
      'No. mesin': 'v.engine_no',
      'Servis berikutnya': 'v.next_service_date',
      Catatan: 'v.note',
    },
  },
  {
    file: 'persetujuan.xlsx',
    title: 'Persetujuan estimasi (bengkel)',
    row: 'a',
    from: `service_order_approvals a JOIN service_orders s ON s.id = a.order_id
      LEFT JOIN service_order_lines l ON l.id = a.line_id LEFT JOIN users u ON u.id = a.decided_by_user_id`,
    where: 'a.deleted_at IS NULL',
    columns: {
      'Nomor order': 's.number',
      Waktu: 'a.at',
      Pekerjaan: 'l.description',
      Keputusan: 'a.decision',
      Lewat: 'a.channel',
      Pelanggan: 'a.customer_name',
      'Dicatat oleh': 'u.name',
      Alasan: 'a.reason',
    },
  },
  {
    file: 'foto.xlsx',
    title: 'Daftar foto kendaraan (tanpa file)',
    row: 'f',
    from: `service_order_photos f LEFT JOIN service_orders s ON s.id = f.order_id
      LEFT JOIN vehicles v ON v.id = f.vehicle_id`,
    where: 'f.deleted_at IS NULL',
    columns: {
      'Nomor order': 's.number',
      Plat: 'v.plate',
      Jenis: 'f.kind',
      Waktu: 'f.taken_at',
      Catatan: 'f.note',
      'Ukuran (byte)': 'f.bytes',
    },
  },
  {
    file: 'janji.xlsx',
    title: 'Janji temu & antrean',
    row: 'a',
    from: `appointments a LEFT JOIN customers c ON c.id = a.customer_id LEFT JOIN locations o ON o.id = a.location_id`,
    columns: {
      Nomor: 'a.number',
      'No. antrean': 'a.queue_no',
      Cabang: 'o.name',
      Pelanggan: 'coalesce(c.name, a.customer_name)',
      Telepon: 'coalesce(c.phone, a.customer_phone)',
      Mulai: 'a.start_at',
      Selesai: 'a.end_at',
      Status: 'a.status',
      Datang: 'a.arrived_at',
      'Uang muka': 'a.deposit_amount',
      'Alasan batal': 'a.cancel_reason',
      Catatan: 'a.note',
    },
  },
  {
    file: 'piutang.xlsx',
    title: 'Piutang pelanggan',
    row: 'r',
    from: 'receivables r LEFT JOIN customers c ON c.id = r.customer_id LEFT JOIN sales s ON s.id = r.sale_id',
    columns: {
      Nomor: 'r.number',
      Waktu: 'r.at',
      Pelanggan: 'c.name',
      Nota: 's.number',
      'Jatuh tempo': 'r.due_date',
      Jumlah: 'r.amount',
      Dibayar: 'r.paid_amount',
      Status: 'r.status',
      Catatan: 'r.note',
    },
  },
  {
    file: 'pengeluaran.xlsx',
    title: 'Pengeluaran',
    row: 'e',
    from: `expenses e LEFT JOIN cash_accounts a ON a.id = e.account_id ${byWhomAndWhere('e')}`,
    columns: {
      Nomor: 'e.number',
      Waktu: 'e.at',
      Cabang: 'o.name',
      Kategori: 'e.category',
      Jumlah: 'e.amount',
      Akun: 'a.name',
      'Dibayar ke': 'e.payee',
      'Dicatat oleh': 'u.name',
      'Ambilan pemilik': yesOrNo('e.prive'),
      Dibatalkan: 'e.voided_at',
      Catatan: 'e.note',
    },
  },
  {
    file: 'retur.xlsx',
    title: 'Retur penjualan',
    row: 'r',
    from: `refunds r JOIN sales s ON s.id = r.sale_id LEFT JOIN customers c ON c.id = s.customer_id
      LEFT JOIN users u ON u.id = r.user_id LEFT JOIN locations o ON o.id = s.location_id`,
    columns: {
      Nomor: 'r.number',
      Waktu: 'r.at',
      Cabang: 'o.name',
      Nota: 's.number',
      Pelanggan: 'c.name',
      Alasan: 'r.reason',
      Total: 'r.total',
      'Mengurangi piutang': 'r.receivable_credit',
      'Cara pengembalian': 'r.method',
      'Dicatat oleh': 'u.name',
    },
  },
  {
    file: 'terima_barang.xlsx',
    title: 'Terima barang (per faktur)',
    row: 'g',
    from: `goods_receipts g LEFT JOIN suppliers p ON p.id = g.supplier_id ${byWhomAndWhere('g')}`,
    columns: {
      Nomor: 'g.number',
      Waktu: 'g.at',
      Cabang: 'o.name',
      Supplier: 'p.name',
      'No. faktur': 'g.supplier_invoice_no',
      Subtotal: 'g.subtotal',
      Diskon: 'g.discount',
      'Biaya lain': 'g.extra_cost',
      Pajak: 'g.tax_total',
      Total: 'g.total',
      Pembayaran: 'g.payment_type',
      'Jatuh tempo': 'g.due_date',
      'Dicatat oleh': 'u.name',
      Catatan: 'g.note',
    },
  },
  {
    file: 'utang_supplier.xlsx',
    title: 'Utang ke supplier',
    row: 'p',
    from: `payables p LEFT JOIN suppliers s ON s.id = p.supplier_id LEFT JOIN goods_receipts g ON g.id = p.receipt_id`,
    columns: {
      Nomor: 'p.number',
      Waktu: 'p.at',
      Supplier: 's.name',
      'Terima barang': 'g.number',
      'Jatuh tempo': 'p.due_date',
      Jumlah: 'p.amount',
      Dibayar: 'p.paid_amount',
      Status: 'p.status',
      Catatan: 'p.note',
    },
  },
  {
    file: 'komisi.xlsx',
    title: 'Komisi yang dibayar',
    row: 'k',
    from: `commission_payouts k LEFT JOIN users s ON s.id = k.staff_user_id LEFT JOIN users u ON u.id = k.user_id
      LEFT JOIN cash_accounts a ON a.id = k.account_id`,
    columns: {
      Nomor: 'k.number',
      Dibayar: 'k.paid_at',
      Petugas: 's.name',
      Dari: 'k.period_from',
      Sampai: 'k.period_to',
      Jumlah: 'k.amount',
      Akun: 'a.name',
      'Dicatat oleh': 'u.name',
      Dibatalkan: 'k.voided_at',
      Catatan: 'k.note',
    },
  },
];

/** Those whose tables this build has. */
export const sheetsOf = (database: AppDatabase): DataSheet[] =>
  dataSheets.filter(({ from }) =>
    Array.from(from.matchAll(/(?:^|JOIN )(\w+)/g)).every(([, table = '']) => hasTable(database, table)),
  );
