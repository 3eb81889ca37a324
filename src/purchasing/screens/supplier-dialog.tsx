import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { validationError } from '../../core/errors.ts';
import type { Row } from '../../core/schema/contract.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

interface SupplierDialogProps {
  /** Left out for a new one. */
  supplier?: Row<'suppliers'>;
  initialName?: string;
}

/** Adds or changes a supplier, and closes with the id. */
export function SupplierDialog({ supplier, initialName = '' }: SupplierDialogProps) {
  const close = useClose<string>();
  const form = useForm(
    {
      name: supplier?.name ?? initialName,
      code: supplier?.code ?? '',
      contactName: supplier?.contact_name ?? '',
      phone: supplier?.phone ?? '',
      email: supplier?.email ?? '',
      address: supplier?.address ?? '',
      paymentTermDays: supplier?.payment_term_days ? String(supplier.payment_term_days) : '',
      notes: supplier?.notes ?? '',
    },
    async ({ paymentTermDays, ...texts }) => {
      const active = supplier === undefined || supplier.active === 1;
      const input = { ...texts, paymentTermDays: daysFromField(paymentTermDays), active };
      close(await call.purchasing.saveSupplier(input, supplier?.id ?? null));
    },
  );
  const named = (id: string, input?: object) => ({ htmlInput: { 'data-testid': id, autoComplete: 'off', ...input } });
  const ofPeople = { autoCapitalize: 'words' };
  return (
    <FormDialog
      form={form}
      title={supplier ? 'Ubah supplier' : 'Supplier baru'}
      submitLabel="Simpan"
      submitId="sup-save"
    >
      <TextField label="Nama supplier" autoFocus {...form.field('name')} slotProps={named('sup-name', ofPeople)} />
      <TextField
        label="Kode (opsional)"
        {...form.field('code', 'Kosongkan = dibuat otomatis (SUP001, SUP002 …)')}
        slotProps={named('sup-code')}
      />
      <TextField
        label="Nama kontak / sales (opsional)"
        {...form.field('contactName')}
        slotProps={named('sup-contact', ofPeople)}
      />
      <TextField
        label="No. HP / WhatsApp (opsional)"
        type="tel"
        {...form.field('phone')}
        slotProps={named('sup-phone')}
      />
      <TextField label="Email (opsional)" type="email" {...form.field('email')} slotProps={named('sup-email')} />
      <TextField
        label="Alamat (opsional)"
        multiline
        maxRows={2}
        {...form.field('address')}
        slotProps={named('sup-address')}
      />
      <DecimalField
        label="Tempo bayar (hari)"
        unit="hari"
        data-testid="sup-tempo"
        {...form.field(
          'paymentTermDays',
          'Untuk pembelian utang: jatuh tempo = tanggal barang masuk + tempo. Kosong = 0.',
        )}
      />
      <TextField
        label="Catatan (opsional)"
        multiline
        maxRows={2}
        {...form.field('notes')}
        slotProps={named('sup-notes')}
      />
    </FormDialog>
  );
}

function daysFromField(text: string): number {
  const typed = text.trim();
  if (!/^(-?\d+)?$/.test(typed)) throw validationError('Tempo bayar diisi angka hari, mis. 30', 'paymentTermDays');
  return Number(typed);
}
