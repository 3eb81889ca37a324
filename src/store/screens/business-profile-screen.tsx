/*
 * Edits the profile, receipt texts, tax, rounding and cashier rules of the store in one form. The
 * stored settings pass through fieldsOf into texts that inputs can hold, and on saving through
 * settingsOf back into numbers, so a new numeric setting needs a line in both. The invitation
 * switch stands between the two groups of fields but saves by itself, apart from this form. Who
 * lacks the right to manage settings sees the same screen with the form read-only.
 */
import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { Screen, SectionHeader, useClose } from 'kovani_mobile_ui';
import { appIdentity } from '../../core/identity.ts';
import { bpsToPercentText, percentTextToBps } from '../../core/percent-text.ts';
import { PublicProfileTile } from '../../directory/screens/public-profile-tile.tsx';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { BusinessProfile, BusinessSettings } from '../business-profile.ts';
import { InviteFooterSwitch } from './invite-footer-switch.tsx';
import { ManagedSettings, ManagersOnlyNote } from './managers-only.tsx';

/**
 * Shared by the empty screen during loading and by the form, so the title doesn't change when the
 * profile arrives.
 */
const title = 'Profil usaha & struk';

/** Who the store is, what stands on its receipts, and the rules by which it sells. */
export function BusinessProfileScreen() {
  // The form is mounted only once the profile is there, because it takes its starting values from
  // it. Until then an empty screen with the same title stands in its place.
  const profile = useRead(call.store.loadBusinessProfile);
  return profile ? <BusinessProfileForm profile={profile} /> : <Screen title={title} />;
}

/**
 * The ids are texts because the form holds the unit as text: a stored 500 becomes '500', picks
 * Rp500 here, and goes back through Number as 500. A unit that isn't in this list would match no
 * option.
 */
const roundingUnits = [
  { id: '0', name: 'Tidak dibulatkan' },
  { id: '100', name: 'Rp100' },
  { id: '500', name: 'Rp500' },
  { id: '1000', name: 'Rp1.000' },
];

/** The settings as the form holds them: numbers are texts. */
const fieldsOf = (settings: BusinessSettings) => ({
  ...settings,
  address: settings.address ?? '',
  phone: settings.phone ?? '',
  receiptFooter: settings.receiptFooter ?? '',
  taxRateBps: settings.taxRateBps === 0 ? '' : bpsToPercentText(settings.taxRateBps),
  roundingUnit: String(settings.roundingUnit),
  maxCashierDiscountBps: bpsToPercentText(settings.maxCashierDiscountBps),
});

/**
 * Derived from fieldsOf, so the form's type follows when a field is added or turned into text
 * there.
 */
type Fields = ReturnType<typeof fieldsOf>;

/** What is no percentage becomes a rate that saving refuses. */
const settingsOf = (fields: Fields): BusinessSettings => ({
  ...fields,
  taxRateBps: percentTextToBps(fields.taxRateBps) ?? -1,
  roundingUnit: Number(fields.roundingUnit),
  maxCashierDiscountBps: percentTextToBps(fields.maxCashierDiscountBps) ?? -1,
});

/**
 * Holds the form itself. The fields are spread over two ManagedSettings blocks so that the
 * invitation switch can stand between them, outside their disabled fieldsets: it has a rule of its
 * own about who may change it.
 */
function BusinessProfileForm({ profile }: { profile: BusinessProfile }) {
  const close = useClose();
  // Makes the whole form read-only; ManagedSettings asks for the same right on its own to disable
  // the fields inside it.
  const mayChange = useMay('settings.manage');
  const save = async (fields: Fields) => {
    // Sends the complete settings, not just what was changed. Both rates are converted from
    // percent to basis points, hundredths of a percent: 10% is 1000.
    await call.store.saveBusinessProfile(settingsOf(fields));
    // Reached only when saving succeeded. A refused save throws before this line, so the screen
    // stays open with what was typed.
    close();
  };
  const form = useForm(fieldsOf(profile.settings), save, { savedText: 'Profil disimpan' });
  const { field } = form;

  return (
    <FormScreen title={title} form={form} isReadOnly={!mayChange}>
      <Box data-testid="profile-public-profile" sx={{ '&:empty': { display: 'none' } }}>
        <PublicProfileTile outletId={null} />
      </Box>
      <ManagersOnlyNote />
      <ManagedSettings>
        <Stack sx={{ gap: 2 }}>
          <TextField
            label={appIdentity.businessNameLabel}
            {...field('name')}
            slotProps={{ htmlInput: { autoCapitalize: 'words' } }}
          />
          <TextField label="Alamat" multiline minRows={2} {...field('address')} />
          <TextField label="No. HP / WhatsApp toko" type="tel" {...field('phone')} />
          <TextField label="Tulisan di bawah nota" multiline {...field('receiptFooter')} />
        </Stack>
      </ManagedSettings>
      <InviteFooterSwitch isShown={profile.showsInvite} hasUnsavedChanges={form.isChanged} />
      <ManagedSettings>
        <SectionHeader title="Pajak & pembulatan" />
        <Stack sx={{ gap: 2, pt: 1 }}>
          <DecimalField label="Pajak (%)" unit="%" {...field('taxRateBps', 'kosong = tanpa pajak')} />
          <SwitchRow label="Harga sudah termasuk pajak" {...form.toggle('taxInclusive')} />
          <SelectField label="Pembulatan tunai" options={roundingUnits} {...form.choice('roundingUnit')} />
        </Stack>
        <SectionHeader title="Aturan kasir" />
        <Stack sx={{ gap: 2 }}>
          <SwitchRow
            label="Barang boleh dijual walau stok habis"
            hint="Stok jadi minus dan bisa dikoreksi nanti. Matikan agar penjualan ditolak saat stok tidak cukup."
            {...form.toggle('allowNegativeStock')}
          />
          <DecimalField
            label="Batas diskon kasir (%)"
            unit="%"
            data-testid="profile-max-discount"
            {...field('maxCashierDiscountBps', 'Di atas batas ini kasir butuh username & PIN supervisor')}
          />
        </Stack>
      </ManagedSettings>
    </FormScreen>
  );
}
