import type { AppDatabase } from '../core/database/database.ts';
import type { OrderLine } from '../service_orders/order-records.ts';
import { bestCommissionRule } from './best-rule.ts';
import { activeRules } from './commission-lines.ts';

/** The work among an order's lines with which somebody would earn a share, if they were credited with it. */
export function earningWork(database: AppDatabase, lines: readonly OrderLine[]): OrderLine[] {
  const rules = activeRules(database);
  const people = ['', ...rules.map(({ staff_user_id }) => staff_user_id ?? '')];
  const services = database.selectAll<{ id: string; categoryId: string | null }>(
    `SELECT v.id, i.category_id AS categoryId FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.item_type = 'SERVICE'`,
    [JSON.stringify(lines.map(({ variant_id }) => variant_id))],
  );
  // What is in no catalogue is work, too.
  const categories = new Map([['', null], ...services.map(({ id, categoryId }) => [id, categoryId] as const)]);
  return lines.filter(({ variant_id }) => {
    const variantId = variant_id ?? '';
    const categoryId = categories.get(variantId);
    if (categoryId === undefined) return false;
    const ruleFor = (staffUserId: string) => bestCommissionRule(rules, { staffUserId, variantId, categoryId });
    return people.some((staffUserId) => (ruleFor(staffUserId)?.value ?? 0) > 0);
  });
}
