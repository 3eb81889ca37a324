import { forRight } from '../core/door.ts';
import { changeOrderLines } from './change-order-lines.ts';
import { changeServiceOrderStatus } from './change-status.ts';
import { listServiceOrders } from './order-list.ts';

/** What screens ask of this room. */
export const operations = {
  ...forRight('services.operate', { changeOrderLines, changeServiceOrderStatus, listServiceOrders }),
};
