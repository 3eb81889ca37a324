import TextField from '@mui/material/TextField';
import { SectionHeader } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** What receipts say about the warranty. */
export function WarrantyTermsField({ terms }: { terms: string }) {
  const form = useForm({ terms }, ({ terms: typed }) => call.workshop.saveWorkshopSettings({ warrantyTerms: typed }), {
    savedText: 'Syarat garansi disimpan',
  });
  return (
    <section ref={form.ref}>
      <SectionHeader title="Syarat garansi di nota" />
      <TextField
        multiline
        {...form.field('terms')}
        slotProps={{
          htmlInput: { maxLength: 300, 'aria-label': 'Syarat garansi di nota', 'data-testid': 'opt-terms' },
        }}
      />
      <SaveButton busy={form.busy} data-testid="opt-terms-save" onClick={() => form.submit()} sx={{ mt: 1 }}>
        Simpan syarat garansi
      </SaveButton>
    </section>
  );
}
