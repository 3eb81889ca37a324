import type { RequestContext } from '../core/request-context.ts';
import { variantLabelSql } from '../inventory/variant-names.ts';
import { type CommissionRuleRow, listCommissionRules } from './commission-rules.ts';

interface NamedChoice {
  id: string;
  name: string;
}

/** For whom and for what a rule can be made. */
export interface RuleChoices {
  staff: NamedChoice[];
  categories: NamedChoice[];
  services: NamedChoice[];
}

export interface CommissionRulesPage extends RuleChoices {
  rules: CommissionRuleRow[];
}

export function loadCommissionRules(context: RequestContext): CommissionRulesPage {
  const list = (sql: string) => context.database.selectAll<NamedChoice>(sql);
  return {
    rules: listCommissionRules(context),
    staff: list('SELECT id, name FROM users WHERE deleted_at IS NULL AND active = 1 ORDER BY name COLLATE NOCASE'),
    categories: list('SELECT id, name FROM categories WHERE deleted_at IS NULL ORDER BY name COLLATE NOCASE'),
    services: list(
      `SELECT v.id, ${variantLabelSql} AS name FROM item_variants v JOIN items i ON i.id = v.item_id
       WHERE i.item_type = 'SERVICE' AND i.deleted_at IS NULL AND v.deleted_at IS NULL AND v.archived = 0
         AND coalesce(v.sku, '') NOT LIKE 'SYS-%'
       ORDER BY i.name COLLATE NOCASE, v.is_default DESC, v.name`,
    ),
  };
}
