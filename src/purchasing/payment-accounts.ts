import { ensureOutletDrawerAccount } from '../cash/cash-accounts.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';

/** From where suppliers can be paid. */
export interface PaymentAccounts {
  accounts: { id: string; name: string; type: string }[];
  /** The one to begin with; null when there is none. */
  accountId: string | null;
}

/** Each outlet pays out of its own drawer, unless somebody chooses otherwise. */
export function loadPaymentAccounts({ database }: RequestContext): PaymentAccounts {
  const drawerId = ensureOutletDrawerAccount(database, currentLocationId(database));
  const accounts = database.selectAll<PaymentAccounts['accounts'][number] & { is_default: number }>(
    'SELECT id, name, type, is_default FROM cash_accounts WHERE active = 1 AND deleted_at IS NULL ORDER BY name',
  );
  const usual =
    accounts.find(({ id }) => id === drawerId) ??
    accounts.find(({ is_default }) => is_default === 1) ??
    accounts.find(({ type }) => type === 'CASH_DRAWER') ??
    accounts[0];
  return { accounts: accounts.map(({ id, name, type }) => ({ id, name, type })), accountId: usual?.id ?? null };
}
