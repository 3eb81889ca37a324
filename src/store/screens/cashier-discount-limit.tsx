/*
 * Edits one setting of the store, the discount a cashier may give without approval, so that it can
 * stand inside another screen. The limit comes in as basis points, is typed as a percentage, and
 * is converted back on saving. Unlike the full profile form, it sends just this one setting and
 * stays where it is afterwards.
 */
import Stack from '@mui/material/Stack';
import { SectionHeader } from 'kovani_mobile_ui';
import { validationError } from '../../core/errors.ts';
import { bpsToPercentText, percentTextToBps } from '../../core/percent-text.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** How much a cashier may take off without asking. */
export function CashierDiscountLimit({ bps }: { bps: number }) {
  // Without this right the save button is left out, while the present limit can still be read.
  const mayChange = useMay('settings.manage');
  const save = async ({ limit }: { limit: string }) => {
    // Empty text is caught before the conversion, so a cleared field is refused here whatever
    // percentTextToBps makes of it. A typed 10 is meant as 1000 basis points.
    const maxCashierDiscountBps = limit.trim() === '' ? null : percentTextToBps(limit);
    // The second argument is the name of the form field, which ties the message to the input.
    if (maxCashierDiscountBps === null) throw validationError('Isi persen 0–100, mis. 10', 'limit');
    // Just this key is sent; the other settings of the store aren't loaded here and so can't be
    // sent along.
    await call.store.saveBusinessProfile({ maxCashierDiscountBps });
  };
  const form = useForm({ limit: bpsToPercentText(bps) }, save, { savedText: 'Batas diskon kasir disimpan' });
  return (
    <div ref={form.ref}>
      <SectionHeader title="Batas diskon kasir (seluruh toko)" />
      <Stack sx={{ gap: 1, pt: 1, alignItems: 'flex-start' }}>
        <DecimalField
          label="Batas diskon tanpa persetujuan"
          unit="%"
          {...form.field('limit', 'Diskon manual di atas batas ini perlu PIN supervisor.')}
        />
        {mayChange && (
          <SaveButton busy={form.busy} onClick={() => form.submit()}>
            Simpan
          </SaveButton>
        )}
      </Stack>
    </div>
  );
}
