import { catalogueWork } from './daily-work/catalogue.ts';
import { customersWork } from './daily-work/customers.ts';
import { moneyWork } from './daily-work/money.ts';
import { ordersWork } from './daily-work/orders.ts';
import { salesWork } from './daily-work/sales.ts';
import { staffWork } from './daily-work/staff.ts';
import { stockWork } from './daily-work/stock.ts';
import type { Work } from './daily-work/work.ts';

/**
 * What people do in a workshop all day, on any of its phones. Devices must agree whatever they do at the same time: a
 * room that writes new tables adds its work here.
 */
export const dailyWork: readonly Work[] = [
  ...salesWork,
  ...stockWork,
  ...moneyWork,
  ...catalogueWork,
  ...customersWork,
  ...ordersWork,
  ...staffWork,
];
