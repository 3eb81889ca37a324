import Typography from '@mui/material/Typography';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';

interface WhoseDrawerProps {
  /** The account that was chosen; null is the one that takes cash here. */
  accountId: string | null;
  /** What is to be taken out. */
  taken?: number;
  value: string | null | undefined;
  onChange: (drawerId: string | null) => void;
  error?: boolean;
  helperText?: string;
}

/**
 * Belongs below an account. Where its cash may lie in several cashiers' drawers, it asks whose it is; and it says when
 * that drawer holds less than is to be taken out.
 */
export function WhoseDrawer({ accountId, taken = 0, value, onChange, error, helperText }: WhoseDrawerProps) {
  const drawers = useRead(call.cash.loadDrawersInUse, accountId) ?? [];
  const chosen = drawers.find(({ id }) => id === value);
  // Its cashier has closed it since: nobody else's is taken without a word.
  const isGone = value != null && !chosen;
  const drawer = chosen ?? drawers[0];
  if (!drawer) return null;
  const hint = drawer.cash < taken ? `Di laci ini hanya tercatat ${formatRupiah(drawer.cash)}` : undefined;
  if (drawers.length === 1 && !isGone) {
    return hint ? (
      <Typography variant="body2" data-testid="drawer-holds" sx={{ color: 'warning.main', mt: -1 }}>
        {hint}
      </Typography>
    ) : null;
  }
  return (
    <SelectField
      id="whose-drawer"
      lineId="drawer-holds"
      label="Laci siapa?"
      options={drawers.map(({ id, name, cash }) => ({ id, name: `${name} (${formatRupiah(cash)})` }))}
      value={isGone ? null : drawer.id}
      placeholder="Pilih laci"
      onChange={onChange}
      error={error}
      helperText={helperText ?? (isGone ? undefined : hint)}
    />
  );
}
