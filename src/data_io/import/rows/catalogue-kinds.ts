import type { ItemType } from '../../../catalog/product-records.ts';
import type { Trade } from '../other-trades/trade.ts';

export type Kind = 'jasa' | 'part' | 'menu';

const jasa = ['jasa', 'jasa servis', 'servis', 'service', 'layanan'];
const part = ['part', 'sparepart', 'spare part', 'suku cadang', 'barang', 'produk', 'product', 'stocked good'];

export interface CatalogueKinds {
  /** What a trade has in its catalogue, with the names that it goes by in files. */
  choices: Readonly<Partial<Record<Kind, readonly string[]>>>;
  /** What new rows are whose kind isn't said. */
  usual: Kind;
}

export const kindsOfTrade: Readonly<Record<Trade, CatalogueKinds>> = {
  workshop: { choices: { jasa, part }, usual: 'part' },
  laundry: { choices: { jasa, part }, usual: 'jasa' },
  restaurant: { choices: { menu: ['menu', 'non stocked'], part, jasa }, usual: 'menu' },
};

export const kindLabels: Readonly<Record<Kind, string>> = { jasa: 'jasa', part: 'part (sparepart)', menu: 'menu' };

const typesOf: Readonly<Record<Kind, readonly ItemType[]>> = {
  jasa: ['SERVICE'],
  part: ['STOCKED_GOOD'],
  // A dish may also be counted, or made of what is.
  menu: ['NON_STOCKED', 'COMPOSITE', 'STOCKED_GOOD'],
};

export const isOfKind = (type: string, kind: Kind): boolean => typesOf[kind].some((one) => one === type);

/** What a stored item is to such a trade; undefined for what its files have no word for. */
export const kindOfType = ({ choices }: CatalogueKinds, type: string): Kind | undefined =>
  (['part', 'jasa', 'menu'] as const).find((kind) => choices[kind] && isOfKind(type, kind));
