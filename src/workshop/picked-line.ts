import { type CatalogVariantRow, variantLabelOfRow } from '../catalog/variant-rows.ts';
import type { FreeLine } from '../pos/order-line-entry.ts';
import type { OfferedService } from '../price_list/service-catalog.ts';
import type { OrderLineInput } from '../service_orders/order-line-input.ts';

/** What somebody has picked for an order that may not be saved yet. */
export interface PickedLine {
  line: OrderLineInput;
  /** Goods; work otherwise. */
  isPart: boolean;
  /** For one unit, as the catalogue or whoever wrote it down says. */
  price: number;
}

/** One of something, at the price of the catalogue, for whoever works on the order. */
export const plainLine = {
  qtyMilli: 1000,
  unitPrice: null,
  staffUserId: null,
  needsPrice: false,
  packageVariantId: null,
  packageName: null,
};

/** For a line on which somebody works already. */
export const forSameMechanic = ({ staffUserId: _, ...line }: OrderLineInput): Omit<OrderLineInput, 'staffUserId'> =>
  line;

export const pickedService = ({ variantId, label, price }: OfferedService): PickedLine => ({
  line: { ...plainLine, variantId, description: label },
  isPart: false,
  price,
});

/** Work for which the cashier names the price later. */
export const pickedWithoutPrice = (description: string): PickedLine => ({
  line: { ...plainLine, variantId: null, description, needsPrice: true },
  isPart: false,
  price: 0,
});

export const pickedPart = (row: CatalogVariantRow, qtyMilli: number): PickedLine => ({
  line: { ...plainLine, variantId: row.variantId, description: variantLabelOfRow(row), qtyMilli },
  isPart: true,
  price: row.sellPrice,
});

/** The variant is the one that stands for whatever isn't in the catalogue. */
export const pickedFreeLine = ({ kind, unitPrice, ...line }: FreeLine, variantId: string): PickedLine => ({
  line: { ...plainLine, ...line, variantId, unitPrice },
  isPart: kind === 'PART',
  price: unitPrice,
});

interface PackageContent {
  variantId: string;
  description: string;
  qtyMilli: number;
  price: number;
}

/** A service and its parts, each for a price of its own. */
export const pickedPackage = (service: PackageContent, parts: readonly PackageContent[]): PickedLine[] =>
  [service, ...parts].map(({ price, ...content }) => ({
    line: {
      ...{ ...plainLine, ...content, unitPrice: price },
      packageVariantId: service.variantId,
      packageName: service.description,
    },
    isPart: content.variantId !== service.variantId,
    price,
  }));
