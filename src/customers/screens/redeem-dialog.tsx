import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader, useClose, useStayOpen } from 'kovani_mobile_ui';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { rewardDetails } from '../loyalty/points-texts.ts';
import type { RedeemDialogState } from '../loyalty/redeem-dialog.ts';
import type { RewardOffer } from '../loyalty/reward-desk.ts';

/** Turns a member's points into store credit or a reward; closes with true when it did. */
export function RedeemDialog({ customerId }: { customerId: string }) {
  const state = useRead(call.customers.loadRedeemDialog, customerId);
  return state && <Redeem customerId={customerId} state={state} />;
}

function Redeem({ customerId, state }: { customerId: string; state: RedeemDialogState }) {
  const { redeemValue, minRedeem, rewards } = state;
  const close = useClose<boolean>();
  const { showMessage } = useFeedback();
  const form = useForm({ points: '' }, async ({ points }) => {
    await call.customers.redeemPointsToBalance(customerId, Number(points));
    showMessage('Poin ditukar jadi saldo');
    close(true);
  });
  const { busy } = form;
  useStayOpen(busy);
  const points = Number(form.values.points);
  const takeReward = ({ id, type }: RewardOffer) =>
    form.submit(async () => {
      await call.customers.redeemReward(customerId, id);
      showMessage(type === 'DISCOUNT_VOUCHER' ? 'Voucher dibuat — lihat di panel member' : 'Hadiah ditukar');
      close(true);
    });

  return (
    <>
      <DialogTitle>Tukar poin · {groupThousands(state.points)} poin</DialogTitle>
      <DialogContent ref={form.ref}>
        <SectionHeader title="Jadi saldo belanja" />
        <Typography color="textSecondary">
          1 poin = {formatRupiah(redeemValue)}, minimal {minRedeem} poin. Saldo bisa dipakai saat bayar.
        </Typography>
        <Stack direction="row" sx={{ alignItems: 'flex-start', gap: 1, mt: 2 }}>
          <TextField
            label="Jumlah poin"
            {...form.field('points', points >= 1 ? `Jadi saldo ${formatRupiah(points * redeemValue)}` : ' ')}
            onChange={({ target }) => form.change({ points: target.value.replace(/\D/g, '').slice(0, 9) })}
            slotProps={{ htmlInput: { inputMode: 'numeric', autoComplete: 'off', 'data-testid': 'redeem-points' } }}
          />
          <Button
            variant="contained"
            data-testid="redeem-to-balance"
            disabled={busy || points < 1}
            onClick={() => form.submit()}
            sx={{ height: 56, flexShrink: 0 }}
          >
            Tukar
          </Button>
        </Stack>
        {rewards.length > 0 && <SectionHeader title="Hadiah" />}
        {rewards.map((reward) => (
          <ListItem key={reward.id} component="div" disableGutters divider sx={{ gap: 1 }}>
            <ListItemText
              primary={reward.name}
              secondary={rewardDetails(reward).map((line) => (
                <span key={line} style={{ display: 'block' }}>
                  {line}
                </span>
              ))}
              sx={{ overflowWrap: 'anywhere' }}
            />
            <Button
              variant="outlined"
              data-testid={`redeem-${reward.id}`}
              disabled={busy || reward.blockedBy !== null}
              onClick={() => takeReward(reward)}
            >
              Tukar
            </Button>
          </ListItem>
        ))}
      </DialogContent>
      <DialogActions>
        <Button disabled={busy} onClick={() => close()}>
          Tutup
        </Button>
      </DialogActions>
    </>
  );
}
