import type { AppDatabase } from '../core/database/database.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isModuleOn } from '../core/settings.ts';
import { type CreditLimitStatus, creditLimitStatus } from './credit-limit.ts';
import { offersPriceGroup } from './customer-save.ts';
import { type CustomerView, getCustomer, getLiveCustomer } from './customer-view.ts';
import { type MemberPanel, memberPanel } from './loyalty/member-panel.ts';
import { customerPurchaseHistory, type PurchaseHistory } from './purchase-history.ts';
import { freeCreditBalance } from './store-credit.ts';

/** Everything that the screen of one customer shows. */
export interface CustomerDetail extends Pick<Row<'customers'>, 'code' | 'customer_group'> {
  customer: CustomerView;
  /** Whom this record was merged into; null for one that stands for itself. */
  mainRecord: { id: string; name: string } | null;
  /** The names of the records that the app has merged into this one by itself. */
  autoMergedNames: string[];
  /** The part of the store credit that isn't promised to work in progress. */
  freeCredit: number;
  member: MemberPanel | null;
  offersPriceGroup: boolean;
  creditLimit: CreditLimitStatus;
  /** The store keeps debts at all. */
  keepsDebts: boolean;
  history: PurchaseHistory;
}

export function loadCustomerDetail(context: RequestContext, customerId: string): CustomerDetail {
  const { database } = context;
  const { code, customer_group, merged_into } = getLiveCustomer(database, customerId);
  return {
    customer: getCustomer(context, customerId),
    code,
    customer_group,
    mainRecord: merged_into === null ? null : findMainRecord(database, merged_into),
    autoMergedNames: autoMergedNames(database, customerId),
    freeCredit: freeCreditBalance(database, customerId),
    member: memberPanel(context, customerId),
    offersPriceGroup: offersPriceGroup(database, customer_group),
    creditLimit: creditLimitStatus(context, customerId),
    keepsDebts: isModuleOn(database, 'finance'),
    history: customerPurchaseHistory(context, customerId),
  };
}

const findMainRecord = (database: AppDatabase, id: string): { id: string; name: string } =>
  database.selectOne('SELECT id, name FROM customers WHERE id = ?', [id]) ?? { id, name: 'pelanggan lain' };

const autoMergedNames = (database: AppDatabase, customerId: string): string[] =>
  database
    .selectAll<{ name: string }>(
      `SELECT name FROM customers WHERE merged_into = ? AND EXISTS (SELECT 1 FROM audit_logs
         WHERE entity = 'customers' AND entity_id = customers.id AND action = 'MERGE_CUSTOMER_AUTO')
       ORDER BY created_at, id`,
      [customerId],
    )
    .map(({ name }) => name);
