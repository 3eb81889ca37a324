/** What a customer can be charged besides goods, with the words of the cart and the receipt. */
export const feeLabels = {
  PACKAGING: 'Biaya kemasan',
  SHIPPING: 'Ongkos kirim',
  OTHER: 'Biaya lain-lain',
} as const;

export type FeeKind = keyof typeof feeLabels;

export interface FeeEntry {
  kind: FeeKind;
  amount: number;
  note: string | null;
}
