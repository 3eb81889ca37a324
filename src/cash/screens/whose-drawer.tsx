import Typography from '@mui/material/Typography';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';

interface WhoseDrawerProps {
  /** The account that was chosen; null is the one that takes cash here. */
  accountId: string | null;
  /** What is to be taken out; missing where money comes in. */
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
export function WhoseDrawer({ accountId, taken, value, onChange, error, helperText }: WhoseDrawerProps) {
  const known = useRead(call.cash.loadDrawersInUse, accountId) ?? [];
  const drawers = known.filter(({ wasTaken }) => !wasTaken || taken !== undefined);
  if (drawers.length === 0) return null;
  // The only one is meant, unless its cashier has closed another that was chosen: none is taken without a word.
  const only = value == null && drawers.filter(({ wasTaken }) => !wasTaken).length === 1 ? drawers[0] : undefined;
  const drawer = drawers.find(({ id }) => id === value) ?? only;
  const place = drawer?.wasTaken ? 'Di luar laci kasir' : 'Di laci ini';
  const hint =
    drawer && drawer.cash < (taken ?? 0) ? `${place} hanya tercatat ${formatRupiah(drawer.cash)}` : undefined;
  if (drawers.length === 1 && drawer) {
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
      options={drawers.map(({ id, name, cash, wasTaken }) => ({
        id,
        name: `${name}${wasTaken ? '' : ` (${formatRupiah(cash)})`}`,
      }))}
      value={drawer?.id ?? null}
      placeholder="Pilih laci"
      onChange={onChange}
      error={error}
      helperText={helperText ?? hint}
    />
  );
}
