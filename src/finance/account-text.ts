import type { CashAccountOption } from '../cash/cash-accounts.ts';
import { formatRupiah } from '../core/formats.ts';

/** An account as something to choose: "Laci Kasir (Rp120.000)". */
export const accountWithBalance = ({ id, name, balance }: CashAccountOption): { id: string; name: string } => ({
  id,
  name: `${name} (${formatRupiah(balance)})`,
});
