/*
 * Lets managers set the ways to pay, the store's QRIS picture, the transfer accounts and the
 * cashiers' discount limit. One read supplies all sections. Switches and account removals go
 * through a shared change action that saves a partial set of settings and then reads again,
 * whereas the picture has calls of its own. Lists are sent whole, so each change has to start from
 * the list last saved.
 */
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { usePhotoSource } from '../../screen_pieces/photo-picker.tsx';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { readAgain, useRead } from '../../screen_pieces/use-read.ts';
import { CashierDiscountLimit } from '../../store/screens/cashier-discount-limit.tsx';
import { ManagedSettings, ManagersOnlyNote } from '../../store/screens/managers-only.tsx';
import type { PaymentMethod } from '../payment-methods.ts';
import type { PaymentSettings } from '../payment-settings.ts';
import { TransferAccounts } from './transfer-accounts.tsx';

const title = 'Cara bayar & QRIS';

/** How customers may pay at this device, and how much discount cashiers may give. */
export function PaymentSettingsScreen() {
  const page = useRead(call.cash.loadPaymentSettings);
  // Takes just the fields that change, such as { requireVerification: true }. The new read is
  // awaited inside the action, so the action isn't finished until the page has been asked for
  // again.
  const change = useAction(async (part: Partial<PaymentSettings>) => {
    await call.cash.updatePaymentSettings(part);
    // The next change is made to a whole list, which must be the one just saved.
    await readAgain();
  });
  // Until the first read arrives there are no settings to start from, so the screen shows its
  // title and no controls that could save something.
  if (!page) return <Screen title={title} />;
  const { settings, qrisPicture, maxCashierDiscountBps } = page;
  return (
    <Screen title={title}>
      <MaxWidthContainer>
        <ManagersOnlyNote />
        <ManagedSettings>
          <PaymentMethods settings={settings} onChange={change.run} />
          <QrisPicture picture={qrisPicture} />
          <TransferAccounts
            accounts={settings.transferAccounts}
            onChange={(transferAccounts) => change.run({ transferAccounts })}
          />
          <CashierDiscountLimit bps={maxCashierDiscountBps} />
        </ManagedSettings>
      </MaxWidthContainer>
    </Screen>
  );
}

/**
 * Cash is left out on purpose of this list: its row is drawn separately, checked and disabled, so
 * no switch here can turn it off.
 */
const choosableMethods: readonly { method: PaymentMethod; label: string; hint?: string }[] = [
  { method: 'TRANSFER', label: 'Transfer bank' },
  {
    method: 'QRIS_STATIC',
    label: 'QRIS (statis)',
    hint: 'Pembeli memindai gambar QRIS toko, kasir mengecek dana masuk',
  },
  { method: 'EWALLET', label: 'E-wallet', hint: 'OVO, GoPay, DANA, ShopeePay… dicatat manual' },
  { method: 'CARD', label: 'Kartu debit / kredit', hint: 'Lewat mesin EDC bank, dicatat manual' },
];

interface PaymentMethodsProps {
  settings: PaymentSettings;
  /**
   * Receives the changed field alone, but a list in it must be complete, as it takes the place of
   * the earlier one.
   */
  onChange: (change: Partial<PaymentSettings>) => void;
}

function PaymentMethods({ settings, onChange }: PaymentMethodsProps) {
  // A switch turned on appends its method, one turned off filters it out, and other entries stay,
  // even those without a row here. With ['TRANSFER'] enabled, turning on CARD sends ['TRANSFER',
  // 'CARD']; turning off TRANSFER after that sends ['CARD']. Both build a new array and leave the
  // one that was read untouched.
  const { enabledMethods, requireVerification } = settings;
  return (
    <>
      <SectionHeader title="Metode bayar di HP ini" />
      <Card sx={{ display: 'grid', gap: 1, px: 2, py: 1 }}>
        <SwitchRow label="Tunai" hint="Selalu aktif" checked disabled onChange={() => undefined} />
        {choosableMethods.map(({ method, label, hint }) => (
          <SwitchRow
            key={method}
            id={`pay-method-${method}`}
            label={label}
            hint={hint}
            checked={enabledMethods.includes(method)}
            onChange={(isOn) =>
              onChange({
                enabledMethods: isOn ? [...enabledMethods, method] : enabledMethods.filter((other) => other !== method),
              })
            }
          />
        ))}
        <SwitchRow
          label="Non-tunai dicek nanti (bawaan)"
          hint={'Bila kasir tidak memilih "Sudah diterima", pembayaran masuk daftar Verifikasi pembayaran.'}
          checked={requireVerification}
          onChange={(isOn) => onChange({ requireVerification: isOn })}
        />
      </Card>
    </>
  );
}

function QrisPicture({ picture }: { picture: Uint8Array | null }) {
  const { showMessage } = useFeedback();
  const takeFrom = usePhotoSource();
  // Choosing and removing are separate actions, each with its own busy flag for its own button.
  const choose = useAction(async () => {
    const chosen = await takeFrom('GALLERY');
    // Leaving the gallery without a picture ends here, so the present picture stays and no message
    // claims a save.
    if (!chosen) return;
    await call.cash.saveQrisPicture(chosen);
    showMessage('Gambar QRIS disimpan');
  });
  // Null in place of a picture clears it. The button for this appears only while there is a
  // picture.
  const remove = useAction(() => call.cash.saveQrisPicture(null));
  return (
    <>
      <SectionHeader title="Gambar QRIS toko" />
      {picture ? (
        <PhotoPicture photo={picture} alt="QRIS toko" sx={{ display: 'block', maxWidth: '100%', maxHeight: 220 }} />
      ) : (
        <Typography>Belum ada. Pilih foto/gambar QRIS dari galeri (disimpan di HP ini).</Typography>
      )}
      <Stack direction="row" sx={{ gap: 1, mt: 1 }}>
        <Button variant="outlined" disabled={choose.busy} onClick={choose.run}>
          Pilih gambar
        </Button>
        {picture && (
          <Button disabled={remove.busy} onClick={remove.run}>
            Hapus
          </Button>
        )}
      </Stack>
    </>
  );
}
