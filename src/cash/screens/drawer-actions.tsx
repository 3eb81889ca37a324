/*
 * Lays out the three drawer buttons used as a screen's footer. Both cash buttons open the same
 * dialog, differing in the direction they pass, while the count button hands control back to the
 * screen through onCount. On narrow screens the count button spans a full row below the other two.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import { MaxWidthContainer, useNavigator } from 'kovani_mobile_ui';
import type { MoneyDirection } from '../account-transactions.ts';
import { CashMoveDialog } from './cash-move-dialog.tsx';

interface DrawerActionsProps {
  /**
   * Supplied by the screen, since a count can mean closing a shift there.
   */
  countLabel: string;
  onCount: () => void;
}

/** Stands at the bottom of a drawer's screen, where the thumb is. */
export function DrawerActions({ countLabel, onCount }: DrawerActionsProps) {
  const { showDialog } = useNavigator();
  const moveCash = (direction: MoneyDirection) => showDialog(<CashMoveDialog direction={direction} />);
  return (
    <MaxWidthContainer>
      <Box sx={{ display: 'grid', gap: 1, gridTemplateColumns: { xs: '1fr 1fr', sm: '1fr 1fr 2fr' } }}>
        <Button variant="outlined" onClick={() => moveCash('IN')}>
          Kas masuk
        </Button>
        <Button variant="outlined" onClick={() => moveCash('OUT')}>
          Kas keluar
        </Button>
        <Button variant="contained" onClick={onCount} sx={{ gridColumn: { xs: '1 / -1', sm: 'auto' } }}>
          {countLabel}
        </Button>
      </Box>
    </MaxWidthContainer>
  );
}
