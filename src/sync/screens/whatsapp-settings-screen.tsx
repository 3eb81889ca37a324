import Refresh from '@mui/icons-material/Refresh';
import Replay from '@mui/icons-material/Replay';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { WhatsAppAnswer } from '../../core/server-api/messages.ts';
import { call } from '../../screen_pieces/call.ts';
import { codeInput, RadioRows, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useServerRead } from '../../screen_pieces/use-server-read.ts';
import { ManagedSettings } from '../../store/screens/managers-only.tsx';

const title = 'WhatsApp';

/** How the store's own WhatsApp number tells customers about their orders, and what waits on this device to be sent. */
export function WhatsAppSettingsScreen() {
  const { answer, failure, isAsking, askAgain } = useServerRead(call.sync.loadWhatsAppSettings);
  if (answer?.serverReady) return <WhatsAppForm loaded={answer} />;
  return (
    <Screen title={title}>
      <MaxWidthContainer>
        {isAsking ? (
          <CircularProgress sx={{ display: 'block', mx: 'auto', my: 4 }} />
        ) : answer ? (
          <Typography>Server belum disiapkan untuk WhatsApp otomatis. Hubungi penjual.</Typography>
        ) : (
          <>
            <Typography color="error">{failure}</Typography>
            <Button startIcon={<Refresh />} onClick={askAgain} sx={{ mt: 1 }}>
              Coba lagi
            </Button>
          </>
        )}
      </MaxWidthContainer>
    </Screen>
  );
}

const fieldsOf = (settings: WhatsAppAnswer) => {
  const { enabled, mode, phoneNumberId, templateName, templateLang } = settings;
  return { enabled, mode, phoneNumberId, templateName, templateLang, accessToken: '' };
};

function WhatsAppForm({ loaded }: { loaded: WhatsAppAnswer }) {
  const mayChange = useMay('settings.manage');
  const [settings, setSettings] = useState(loaded);
  const known = fieldsOf(settings);
  const save = async (fields: typeof known) => {
    setSettings(await call.sync.saveWhatsAppSettings(fields));
    // Above all the token, which must not stay on the screen.
    form.forget(Object.keys(known) as (keyof typeof known)[]);
  };
  const form = useForm(known, save, { savedText: 'Pengaturan WhatsApp disimpan' });
  const { field, values } = form;
  return (
    <FormScreen title={title} form={form} isReadOnly={!mayChange}>
      <Typography color="textSecondary">
        Estimasi, pesan "siap diambil" (dengan tautan cek status), pengingat pengambilan, kabar part datang, dan
        pengingat servis terkirim sendiri lewat WhatsApp Cloud API dari nomor WhatsApp Business toko. Token akses
        disimpan terenkripsi di server, tidak di HP ini. Pengaturan ini berlaku untuk semua HP toko.
      </Typography>
      <ManagedSettings>
        <Stack sx={{ gap: 2 }}>
          <SwitchRow label="Kirim WhatsApp otomatis" hint="WhatsApp menagih tiap pesan." {...form.toggle('enabled')} />
          <TextField
            label="Phone number ID"
            {...field('phoneNumberId', 'Dari Meta Business → WhatsApp → API Setup')}
            slotProps={{ htmlInput: codeInput }}
          />
          {/* No password field: the browser would offer to remember it. */}
          <TextField
            label="Access token"
            {...field(
              'accessToken',
              settings.tokenSet
                ? `Tersimpan (${settings.tokenHint}). Kosongkan untuk tetap memakai token ini.`
                : 'Belum ada token tersimpan',
            )}
            slotProps={{
              htmlInput: {
                'data-takes-codes': true,
                autoComplete: 'off',
                autoCapitalize: 'none',
                autoCorrect: 'off',
                spellCheck: false,
                style: { WebkitTextSecurity: 'disc' },
              },
            }}
          />
          {settings.tokenUnreadable && (
            <Typography color="error">Token tersimpan tidak bisa dibaca server lagi — isi ulang token.</Typography>
          )}
          <div>
            <SectionHeader title="Jenis pesan" />
            <RadioRows
              label="Jenis pesan"
              options={[
                {
                  value: 'text',
                  label: 'Teks biasa (pelanggan pernah chat dalam 24 jam)',
                  hint: 'Yang lain tidak menerima apa-apa.',
                },
                { value: 'template', label: 'Template yang disetujui Meta' },
              ]}
              {...form.choice('mode')}
            />
          </div>
          {values.mode === 'template' && (
            <>
              <TextField
                label="Nama template"
                {...field('templateName', 'Template dengan satu isian di badan pesan')}
                slotProps={{ htmlInput: { autoCapitalize: 'none', autoComplete: 'off', spellCheck: false } }}
              />
              <TextField label="Bahasa template" placeholder="id" {...field('templateLang')} />
            </>
          )}
        </Stack>
      </ManagedSettings>
      {!mayChange && <Typography>Hanya pemilik/manajer yang bisa mengubah pengaturan ini.</Typography>}
      <MessageQueue mayResend={mayChange} />
    </FormScreen>
  );
}

function MessageQueue({ mayResend }: { mayResend: boolean }) {
  const counts = useRead(call.sync.loadMessageCounts);
  const lastError = useRead(call.sync.loadLastMessageError);
  const resend = useAction(call.sync.resendFailedMessages);
  if (!counts) return null;
  const { pending, sent, failed } = counts;
  return (
    <div>
      <SectionHeader title="Antrean pesan di HP ini" />
      <Typography>
        Menunggu {pending} · terkirim {sent} · gagal {failed}
      </Typography>
      {lastError && <Typography color="error">Kesalahan terakhir: {lastError}</Typography>}
      {mayResend && (failed > 0 || resend.busy) && (
        <Button
          startIcon={<Replay />}
          loading={resend.busy}
          loadingPosition="start"
          onClick={() => resend.run()}
          sx={{ mt: 1 }}
        >
          Kirim ulang yang gagal
        </Button>
      )}
    </div>
  );
}
