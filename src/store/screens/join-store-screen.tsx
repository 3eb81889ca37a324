/*
 * Joins this phone to an existing store in two steps: the join code gets it let in, then the
 * store's data is downloaded under a device code. The steps can succeed apart from each other, so
 * the form clears a used join code at once and accepts an empty one from a phone that is already
 * let in. Progress of the download goes through local state into the line above the button, and
 * success leads back to the first screen, where the user signs in.
 */
import Button from '@mui/material/Button';
import FormHelperText from '@mui/material/FormHelperText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { type FormEvent, useState } from 'react';
import type { Progress } from '../../core/long-work.ts';
import { call, startLongWork } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { ProgressLine } from '../../screen_pieces/progress-line.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { SupportHelpScreen } from '../../support/screens/support-help-screen.tsx';
import { DeviceCodeField } from '../../sync/screens/device-code-field.tsx';
import { JoinCodeField } from '../../sync/screens/join-code-field.tsx';

/** Makes this phone a further one of a store that lets it in with a code. */
export function JoinStoreScreen() {
  const { push, backToFirst } = useNavigator();
  const { showMessage } = useFeedback();
  // Counts as not let in until the read is done, so a join code is asked for in the meantime.
  const isLetIn = useRead(call.store.isLetIn) ?? false;
  // Null until the download reports for the first time; the progress line is already shown by
  // then, as it depends on busy.
  const [progress, setProgress] = useState<Progress | null>(null);

  // Does the work of the submit button. It uses the form that is declared after it, which is fine
  // because it runs on submit, long after the render has set it.
  const join = async ({ joinCode, deviceCode }: { joinCode: string; deviceCode: string }) => {
    // Skipped when the phone was let in earlier and just the download has to be repeated. A code
    // typed nevertheless is used, for joining another store.
    if (joinCode.trim() !== '') {
      await call.store.showJoinCode(joinCode);
      // Whatever fails from here on, the store has let this phone in, and the code can't be used again.
      form.change({ joinCode: '' });
    }
    // Waits for the end of the long work, whose result is the store's name, while setProgress gets
    // the reports in between. A failure throws here, so the message and the way back are skipped
    // and the form stays for another try.
    const storeName = await startLongWork(call.store.joinStore, [deviceCode], setProgress).result;
    showMessage(`Tergabung ke ${storeName} — masuk dengan akun toko`);
    backToFirst();
  };
  const form = useForm({ joinCode: '', deviceCode: '' }, join, {
    // An empty join code passes only once isLetIn is true. So after a failed download the cleared
    // field doesn't block the retry, while a phone that was never let in is stopped before
    // anything is sent.
    check: ({ joinCode }) => ({
      joinCode: isLetIn || joinCode.trim() !== '' ? undefined : 'Pindai atau ketik kode dari HP lain di toko',
    }),
  });
  const { busy, field } = form;
  // No input is called download: this mark holds an error of the work as a whole, which no field
  // could show, and it is drawn above the button.
  const { error, helperText } = form.mark('download');
  useStayOpen(busy);

  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page, ending the join.
    event.preventDefault();
    void form.submit();
  };
  return (
    <Screen title="Gabung ke toko">
      <MaxWidthContainer>
        <Stack component="form" ref={form.ref} noValidate sx={{ gap: 2 }} onSubmit={submit}>
          <Typography>
            Untuk HP tambahan, atau HP di toko yang sudah memakai komputer kasir Kovani. Data toko akan diunduh, lalu
            masuk memakai akun yang sudah ada.
          </Typography>
          <JoinCodeField
            disabled={busy}
            onScanned={(joinCode) => form.change({ joinCode })}
            {...field(
              'joinCode',
              isLetIn
                ? 'HP ini sudah diterima di toko. Isi hanya bila ingin bergabung ke toko lain.'
                : 'Di HP pemilik: Pengaturan → Sinkronisasi → Tambah HP ke toko ini. HP itu hilang? Pakai kode darurat di kertas.',
            )}
          />
          <DeviceCodeField disabled={busy} {...field('deviceCode', 'Unik per toko, mis. H2 (HP kedua)')} />
          {busy && <ProgressLine progress={progress} />}
          {error && (
            <FormHelperText error aria-invalid tabIndex={-1} sx={{ fontSize: '1rem' }}>
              {helperText}
            </FormHelperText>
          )}
          <SaveButton type="submit" size="large" busy={busy} busyText="Menggabungkan…">
            Gabung & unduh data
          </SaveButton>
          <Button disabled={busy} onClick={() => push(<SupportHelpScreen />)}>
            Minta kode ke tim Kovani
          </Button>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
