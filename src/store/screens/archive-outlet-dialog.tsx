/*
 * Two dialogs that move an outlet into the archive and out of it. Each collects what the store
 * asks for, sends it, and closes with true once the call has succeeded, so the opener can tell a
 * finished change from a dismissed dialog. Neither checks the name or the PIN itself; the store
 * does that.
 */
import DialogContentText from '@mui/material/DialogContentText';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { PinField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { OutletRow } from '../outlet-list.ts';

/** Puts a closed outlet into the archive. Closes with true when it is there. */
export function ArchiveOutletDialog({ outlet: { id, name } }: { outlet: OutletRow }) {
  const close = useClose<boolean>();
  const form = useForm(
    { typedName: '', pin: '' },
    async ({ typedName, pin }) => {
      // The name goes out just as typed, since the store does the comparing. If the call fails,
      // `close(true)` isn't reached.
      await call.store.archiveOutlet(id, typedName, pin);
      close(true);
    },
    { savedText: `${name} diarsipkan` },
  );
  return (
    <FormDialog form={form} title={`Arsipkan ${name}?`} submitLabel="Arsipkan" submitId="archive-ok" isDangerous>
      <DialogContentText>
        Untuk cabang yang sudah tutup permanen. Transaksi, pelanggan, laporan, dan riwayatnya tetap tersimpan; cabang
        tidak muncul lagi di pilihan.
      </DialogContentText>
      <TextField
        label={`Ketik nama cabang: ${name}`}
        {...form.field('typedName')}
        slotProps={{ htmlInput: { 'data-testid': 'archive-name' } }}
      />
      <PinField label="PIN Pemilik" {...form.field('pin')} data-testid="archive-pin" />
    </FormDialog>
  );
}

/** Takes an outlet out of the archive. Closes with true when that is done. */
export function RestoreOutletDialog({ outlet: { id, name } }: { outlet: OutletRow }) {
  const close = useClose<boolean>();
  // Asks for the PIN alone. Unlike archiving, restoring needs no typed name.
  const form = useForm(
    { pin: '' },
    async ({ pin }) => {
      await call.store.restoreOutlet(id, pin);
      close(true);
    },
    { savedText: `${name} dipulihkan (masih nonaktif)` },
  );
  // Uses the same ids for its button and PIN field as the archive dialog, so renaming them in one
  // place affects whatever looks for them in both.
  return (
    <FormDialog form={form} title={`Pulihkan ${name}?`} submitLabel="Pulihkan" submitId="archive-ok">
      <DialogContentText>
        Cabang kembali ke daftar sebagai nonaktif. Aktifkan setelahnya bila akan dipakai lagi.
      </DialogContentText>
      <PinField label="PIN Pemilik" {...form.field('pin')} data-testid="archive-pin" />
    </FormDialog>
  );
}
