import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import type { OrderLine } from '../service_orders/order-records.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { bestCommissionRule } from './best-rule.ts';
import { activeRules } from './commission-lines.ts';
import { rulesFor } from './line-commission.ts';

/** The work and the parts among an order's lines with which somebody would earn a share, if they were credited with them. */
export function earningWork(database: AppDatabase, lines: readonly OrderLine[]): OrderLine[] {
  if (!hasTable(database, 'commission_rules')) return [];
  const terms = { rules: activeRules(database), commissionOnParts: workshopSettings(database).commissionOnParts };
  const people = ['', ...terms.rules.map(({ staff_user_id }) => staff_user_id ?? '')];
  const known = database.selectAll<{ id: string; categoryId: string | null; isPart: boolean }>(
    `SELECT v.id, i.category_id AS categoryId, i.item_type <> 'SERVICE' AS isPart
     FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(lines.map(({ variant_id }) => variant_id))],
  );
  const uncatalogued = { id: '', categoryId: null, isPart: false };
  const items = new Map([uncatalogued, ...known].map((item) => [item.id, item]));
  return lines.filter(({ variant_id }) => {
    const item = items.get(variant_id ?? '');
    if (!item) return false;
    const rules = rulesFor(terms, item.isPart);
    const ruleFor = (staffUserId: string) => bestCommissionRule(rules, { ...item, staffUserId, variantId: item.id });
    return people.some((staffUserId) => (ruleFor(staffUserId)?.value ?? 0) > 0);
  });
}
