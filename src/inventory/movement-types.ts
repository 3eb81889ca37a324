/** Why stock moved, with the words of the stock card. Other devices write and read the same keys. */
const movementLabels = {
  INITIAL: 'Stok awal',
  ADJUST: 'Koreksi',
  OPNAME: 'Stok opname',
  SALE: 'Penjualan',
  VOID: 'Void penjualan',
  REFUND: 'Retur penjualan',
  PURCHASE_RECEIPT: 'Penerimaan barang',
  SUPPLIER_RETURN: 'Retur ke supplier',
  DAMAGE: 'Rusak / hilang',
  WASTE: 'Waste / terbuang',
  PRODUCTION_IN: 'Hasil produksi',
  PRODUCTION_OUT: 'Bahan produksi',
  TRANSFER_OUT: 'Transfer keluar',
  TRANSFER_IN: 'Transfer masuk',
  SYNC_ADJUST: 'Penyesuaian sinkron',
  REWARD: 'Hadiah tukar poin',
  USAGE: 'Pemakaian bahan',
} as const;

export type MovementType = keyof typeof movementLabels;

/** The kind of document that a movement's reference id belongs to. */
export type MovementReference =
  | 'item'
  | 'sale'
  | 'sale_void'
  | 'sale_usage'
  | 'sale_usage_void'
  | 'refund'
  | 'service_order_usage'
  | 'reward_redemption'
  | 'adjustment'
  | 'transfer'
  | 'order_transfer'
  | 'goods_receipt'
  | 'opname';

/** A newer device may send a type that this one doesn't know yet; it shows as it is. */
export const movementLabel = (type: string): string => movementLabels[type as MovementType] ?? type;
