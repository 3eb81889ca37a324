import { columnSums } from '../sync/stored-sums.ts';

const hasMoved = (type: 'TRANSFER_IN' | 'TRANSFER_OUT', outlet: 'from' | 'to'): string =>
  `EXISTS (SELECT 1 FROM stock_movements WHERE ref_type = 'transfer' AND ref_id = stock_transfers.id
     AND type = '${type}' AND location_id = ${outlet}_location_id)`;

/**
 * How a transfer stands. One phone may give it up while another, not knowing of that, sends it or takes it in. Then its
 * goods tell: they can only be in one place.
 */
export const transferStates = columnSums(
  'stock_transfers',
  {
    status: `CASE WHEN ${hasMoved('TRANSFER_IN', 'to')} THEN 'RECEIVED' WHEN ${hasMoved('TRANSFER_IN', 'from')} THEN 'CANCELLED'
      WHEN status <> 'RECEIVED' AND ${hasMoved('TRANSFER_OUT', 'from')} THEN 'SENT' ELSE status END`,
  },
  { stock_movements: ["iif(ref_type = 'transfer', ref_id, NULL)"] },
);
