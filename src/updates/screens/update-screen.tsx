import Refresh from '@mui/icons-material/Refresh';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader, useLeaveCheck, useStayOpen } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useRef } from 'react';
import { shortDateText, timeText } from '../../core/dates.ts';
import { appIdentity } from '../../core/identity.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useIsMechanic } from '../../screen_pieces/session.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import type { UpdateChannel } from '../feed.ts';
import { isFree } from '../update-controller.ts';
import { updates, useUpdates } from './app-updates.ts';
import { showFully, UpdateCard } from './update-card.tsx';

const channelNames: Record<UpdateChannel, string> = { stable: 'Stabil', beta: 'Beta' };
const channelTexts: Record<UpdateChannel, string> = {
  stable: 'Stabil: versi yang sudah diuji. Disarankan untuk semua toko.',
  beta: 'Beta: versi baru lebih awal untuk toko uji coba. Bisa ada kekurangan kecil.',
};

/** Which version runs here, whether there is a newer one, and the way to it. */
export function UpdateScreen({ startDownload = false }: { startDownload?: boolean }) {
  const state = useUpdates((all) => all);
  const { installed, prefs, phase, info, error, decision } = state;
  const { showMessage } = useFeedback();
  const isMechanic = useIsMechanic();
  const hasBegun = useRef(false);
  const begin = useEffectEvent(async () => {
    // Another screen may have covered this one meanwhile.
    if (hasBegun.current) return;
    hasBegun.current = true;
    await updates.evaluateSavedFeed();
    if (startDownload) await updates.downloadUpdate();
    else if (!updates.current().decision) await updates.checkForUpdate({ showErrors: false });
  });
  useEffect(() => {
    const leave = updates.attend();
    void begin();
    return leave;
  }, []);
  // The app is about to start again: nothing may be begun now.
  const isAboutToRestart = phase === 'verifying' || phase === 'installing';
  useStayOpen(isAboutToRestart);
  // Without this screen it is fetched, but not installed. One that is forced waits right below.
  const isWanted = decision?.kind === 'optional' && (startDownload || phase === 'downloading');
  useLeaveCheck(isWanted && !isAboutToRestart, () => {
    // Mechanics have no settings, and are asked again.
    const next = isMechanic ? 'Besok ditawarkan lagi' : 'Lanjutkan di Pengaturan → Pembaruan aplikasi';
    showMessage(`Versi ${decision?.feed.version} belum dipasang. ${next}`, { seconds: 8 });
    return true;
  });
  const isChecking = phase === 'checking';
  return (
    <Screen title="Pembaruan aplikasi">
      <MaxWidthContainer>
        <Stack sx={{ gap: 2 }}>
          <Typography>Versi di HP ini: {installed?.versionName ?? appIdentity.version}</Typography>
          <div>
            <SectionHeader title="Jalur pembaruan" />
            <ToggleChoice
              id="update-channel"
              options={channelNames}
              value={prefs.channel}
              disabled={!isFree(state)}
              onChange={(channel) => updates.setChannel(channel)}
            />
            <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
              {channelTexts[prefs.channel]}
            </Typography>
          </div>
          <div>
            <Button
              variant="outlined"
              fullWidth
              startIcon={isChecking ? <CircularProgress size={18} color="inherit" /> : <Refresh />}
              disabled={!isFree(state)}
              onClick={() => updates.checkForUpdate()}
            >
              {isChecking ? 'Memeriksa…' : 'Periksa pembaruan'}
            </Button>
            {prefs.lastCheckAt !== null && (
              <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
                Terakhir diperiksa: {shortDateText(new Date(prefs.lastCheckAt))} {timeText(new Date(prefs.lastCheckAt))}
              </Typography>
            )}
          </div>
          {info !== null && <Alert severity="info">{info}</Alert>}
          {error !== null && (
            <Alert ref={showFully} severity="error">
              {error}
            </Alert>
          )}
          <UpdateCard {...state} />
          <Typography variant="body2" color="textSecondary">
            Data di HP tetap aman: versi baru dipasang di atas aplikasi lama, dan backup dibuat dulu sebelum memasang.
            Jangan hapus aplikasi lama sebelum memasang versi baru — menghapus aplikasi juga menghapus datanya.
          </Typography>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
