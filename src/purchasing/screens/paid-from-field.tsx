import { SelectField } from '../../screen_pieces/select-field.tsx';
import type { PaymentAccounts } from '../payment-accounts.ts';
import { accountLabel } from '../purchase-texts.ts';

interface PaidFromFieldProps {
  accounts: PaymentAccounts['accounts'];
  value: string | null;
  onChange: (accountId: string) => void;
  id: string;
  error?: boolean;
  helperText?: string;
}

/** Asks out of which account a supplier is paid. */
export const PaidFromField = ({ accounts, ...field }: PaidFromFieldProps) => (
  <SelectField
    label="Dibayar dari"
    options={accounts.map((account) => ({ id: account.id, name: accountLabel(account) }))}
    {...field}
  />
);
