import { forRight } from '../core/door.ts';
import { createStockTransfer } from './create-transfer.ts';
import { getStockOpname, listStockOpnames } from './opname-records.ts';
import { cancelStockOpname, postStockOpname, saveOpnameCounts } from './opname-steps.ts';
import { receiveStockTransfer } from './receive-transfer.ts';
import { cancelStockTransfer, sendStockTransfer } from './send-transfer.ts';
import { createStockOpname } from './start-opname.ts';
import { listStockTransfers, loadStockTransfer } from './transfer-list.ts';
import { arrivalRights } from './transfer-records.ts';

export const operations = {
  ...forRight('inventory.view', { getStockOpname, listStockOpnames, listStockTransfers, loadStockTransfer }),
  ...forRight('inventory.adjust', { cancelStockOpname, createStockOpname, postStockOpname, saveOpnameCounts }),
  ...forRight(arrivalRights, { receiveStockTransfer }),
  ...forRight('branches.manage', {
    cancelStockTransfer,
    createStockTransfer,
    sendStockTransfer,
  }),
};
