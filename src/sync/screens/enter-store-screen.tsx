import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useClose, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { hasCode, validationError } from '../../core/errors.ts';
import type { BackupContent } from '../../data_io/backup/check-backup.ts';
import { contentText } from '../../data_io/backup/content-text.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { ProgressLine } from '../../screen_pieces/progress-line.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useLongAction } from '../../screen_pieces/use-long-action.ts';
import { DeviceCodeField } from './device-code-field.tsx';
import { JoinCodeField } from './join-code-field.tsx';

interface EnterStoreScreenProps {
  /** What the device is called in the numbers of its documents; null for one that takes the place of another. */
  deviceCode: string | null;
  /** Whether the server doesn't know the device any more: it comes back to its own store. */
  isLost: boolean;
}

/**
 * Takes a phone that has a store's data into the store that a code belongs to. Its own one is merged, any other takes the
 * place of what is here. Closes with true once the phone shares its store again.
 */
export function EnterStoreScreen({ deviceCode, isLost }: EnterStoreScreenProps) {
  const close = useClose<boolean>();
  const { showDialog } = useNavigator();
  const mayLeave = useMay('backup.manage');
  const leaving = useLongAction(call.dataIo.leaveForOtherStore);
  const [isLetIn, setLetIn] = useState(false);

  const known = { joinCode: '', deviceCode: deviceCode ?? '' };
  const shareStore = async (code: string) => {
    // Whatever fails from here on, the store has let this phone in, and the code can't be used again.
    setLetIn(true);
    form.change({ joinCode: '' });
    try {
      await call.sync.enableSync(code, true);
    } catch (error) {
      // Unless it was shut out again meanwhile.
      if (hasCode(error, 'UNKNOWN_DEVICE')) setLetIn(false);
      throw error;
    }
    close(true);
  };
  const enter = async ({ joinCode, deviceCode }: typeof known) => {
    if (joinCode.trim() === '' && !isLetIn) {
      throw validationError('Pindai atau ketik kode dari HP lain di toko', 'joinCode');
    }
    try {
      if (joinCode.trim() !== '') await call.sync.comeBackByCode(joinCode);
    } catch (error) {
      if (!hasCode(error, 'OTHER_BUSINESS') || !mayLeave || isLost) throw error;
      const content = await call.dataIo.loadOwnContent();
      if (await showDialog(<LeaveStoreDialog content={content} />)) await leaving.run(joinCode);
      return;
    }
    await shareStore(deviceCode);
  };
  const reopen = async ({ deviceCode }: typeof known) => {
    const isOnServer = await call.sync.isStoreOnServer();
    if (!(await showDialog(<ReopenDialog isOnServer={isOnServer} />))) return;
    await call.sync.reopenStore(!isOnServer);
    await shareStore(deviceCode);
  };
  const form = useForm(known, enter);
  const { busy, field } = form;
  useStayOpen(busy);
  return (
    <Screen title={isLost ? 'Masuk lagi ke toko' : 'Gabung ke toko lain'}>
      <MaxWidthContainer>
        <Stack
          component="form"
          ref={form.ref}
          noValidate
          sx={{ gap: 2 }}
          onSubmit={(event) => {
            event.preventDefault();
            void form.submit();
          }}
        >
          <Typography>
            {isLost
              ? 'Server tidak mengenal HP ini. Minta kode di HP lain yang masih tersambung, atau pakai kode darurat di kertas. Kalau tidak ada, minta kode ke tim Kovani. Data di HP ini tetap ada dan digabung dengan data toko.'
              : 'Toko yang sama: datanya digabung. Toko lain, juga yang dibuat baru di tiap HP: data di HP ini disimpan dulu sebagai backup, lalu diganti data toko itu.'}
          </Typography>
          <JoinCodeField
            disabled={busy}
            onScanned={(joinCode) => form.change({ joinCode })}
            {...field(
              'joinCode',
              isLetIn
                ? 'HP ini sudah diterima di toko'
                : 'Di HP lain: Pengaturan → Sinkronisasi → Tambah HP ke toko ini',
            )}
          />
          {(isLost || isLetIn) && (
            <DeviceCodeField disabled={busy} {...field('deviceCode', 'Unik per toko, mis. H2 (HP kedua)')} />
          )}
          {leaving.busy && <ProgressLine progress={leaving.progress} />}
          <SaveButton type="submit" size="large" busy={busy} busyText="Menggabungkan…">
            {isLost ? 'Masuk' : 'Gabung'}
          </SaveButton>
          {isLost && (
            <Button disabled={busy} onClick={() => form.submit(reopen)}>
              Tidak ada HP yang bisa memberi kode
            </Button>
          )}
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

const LeaveStoreDialog = ({ content }: { content: BackupContent }) => (
  <ConfirmDialog
    title="Ganti data di HP ini?"
    text={`Di HP ini sekarang: ${contentText(content)}\n\nKode ini dari toko lain. Data di HP ini disimpan dulu sebagai backup "sebelum-gabung", lalu HP dikosongkan.\n\nAplikasi dimulai lagi. Tekan "Gabung ke toko yang sudah ada" untuk mengunduh data toko itu.`}
    confirmLabel="Ganti"
    isDangerous
  />
);

const ReopenDialog = ({ isOnServer }: { isOnServer: boolean }) =>
  isOnServer ? (
    <ConfirmDialog
      title="Buka tempat baru di server?"
      text="Toko ini mungkin masih ada di server. Buka tempat baru hanya bila tidak ada lagi kode untuk masuk ke sana: dari HP lain, di kertas, atau dari tim Kovani. HP lain baru berbagi data dengan HP ini setelah masuk dengan kode dari HP ini."
      confirmLabel="Buka tempat baru"
      isDangerous
    />
  ) : (
    <ConfirmDialog
      title="Buka lagi toko ini di server?"
      text="Server sudah tidak menyimpan toko ini. Semua data di HP ini dikirim lagi. Lakukan di satu HP saja: HP lain masuk dengan kode dari HP ini."
      confirmLabel="Buka lagi"
    />
  );
