import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { type FormEvent, useState } from 'react';
import type { Progress } from '../../core/long-work.ts';
import { call, startLongWork } from '../../core/screens/call.ts';
import { CodeScanScreen } from '../../core/screens/code-scan-screen.tsx';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { ProgressLine } from '../../core/screens/progress-line.tsx';
import { SaveButton } from '../../core/screens/save-button.tsx';
import { useForm } from '../../core/screens/use-form.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { DeviceCodeField } from '../../sync/screens/device-code-field.tsx';

/** Makes this phone a further one of a store that lets it in with a code. */
export function JoinStoreScreen() {
  const { push, backToFirst } = useNavigator();
  const { showMessage } = useFeedback();
  const isLetIn = useRead(call.store.isLetIn) ?? false;
  const [progress, setProgress] = useState<Progress | null>(null);

  const join = async ({ joinCode, deviceCode }: { joinCode: string; deviceCode: string }) => {
    if (joinCode.trim() !== '') {
      await call.store.showJoinCode(joinCode);
      // Whatever fails from here on, the store has let this phone in, and the code can't be used again.
      form.change({ joinCode: '' });
    }
    const storeName = await startLongWork(call.store.joinStore, [deviceCode], setProgress).result;
    showMessage(`Tergabung ke ${storeName} — masuk dengan akun toko`);
    backToFirst();
  };
  const form = useForm({ joinCode: '', deviceCode: '' }, join, {
    check: ({ joinCode }) => ({
      joinCode: isLetIn || joinCode.trim() !== '' ? undefined : 'Pindai atau ketik kode dari HP lain di toko',
    }),
  });
  const { busy, field } = form;
  useStayOpen(busy);

  const scan = async () => {
    const joinCode = await push<string>(<CodeScanScreen title="Pindai kode gabung" />);
    if (joinCode) form.change({ joinCode });
  };
  const submit = (event: FormEvent) => {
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
          <Button variant="outlined" startIcon={<QrCodeScanner />} disabled={busy} onClick={scan}>
            Pindai kode gabung
          </Button>
          <TextField
            label="Kode gabung"
            disabled={busy}
            {...field(
              'joinCode',
              isLetIn
                ? 'HP ini sudah diterima di toko. Isi hanya bila ingin bergabung ke toko lain.'
                : 'Di HP pemilik: Pengaturan → Sinkronisasi → Tambah HP ke toko ini',
            )}
            slotProps={{
              htmlInput: { autoCapitalize: 'characters', autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
            }}
          />
          <DeviceCodeField disabled={busy} {...field('deviceCode', 'Unik per toko, mis. H2 (HP kedua)')} />
          {busy && <ProgressLine progress={progress} />}
          <SaveButton type="submit" size="large" busy={busy} busyText="Menggabungkan…">
            Gabung & unduh data
          </SaveButton>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
