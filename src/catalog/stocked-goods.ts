import { currentLocationOrNull, type LocationRecord } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { transferDestinations } from '../inventory/transfer-records.ts';
import { selectInventoryRows } from './inventory-list.ts';
import { sold, stocked } from './stock-totals.ts';
import { matchingText, selectCategories } from './variant-query.ts';
import type { InventoryVariantRow } from './variant-rows.ts';

interface GoodsSearch {
  search: string;
  /** How many rows the screen wants by now. */
  limit: number;
}

/** What a stock count can be narrowed to. */
export interface CountableGoods {
  /** Those that hold stocked goods. */
  categories: Pick<Row<'categories'>, 'id' | 'name'>[];
  goods: InventoryVariantRow[];
}

export const loadCountableGoods = (context: RequestContext, { search, limit }: GoodsSearch): CountableGoods => ({
  categories: selectCategories(context.database, {
    sources: matchingText(context.database, ''),
    conditions: [[stocked], [sold]],
  }),
  goods: selectInventoryRows(context, matchingText(context.database, search), sold, limit),
});

/** What can be sent from this outlet, and where to. */
interface TransferableGoods {
  fromName: string;
  destinations: LocationRecord[];
  goods: InventoryVariantRow[];
}

/** Goods that are tracked by lot or serial number stay where they are. */
export function loadTransferableGoods(context: RequestContext, { search, limit }: GoodsSearch): TransferableGoods {
  const { database } = context;
  const untracked = `${sold} AND i.track_lot = 0 AND i.track_serial = 0`;
  return {
    fromName: currentLocationOrNull(database)?.name ?? '-',
    destinations: transferDestinations(database),
    goods: selectInventoryRows(context, matchingText(database, search), untracked, limit),
  };
}
