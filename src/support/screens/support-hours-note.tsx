import Schedule from '@mui/icons-material/Schedule';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';

/** Who reports on a Saturday night shouldn't wait by the phone. */
export const SupportHoursNote = () => (
  <Stack direction="row" data-testid="support-team-hours" sx={{ gap: 1, color: 'text.secondary' }}>
    <Schedule sx={{ fontSize: '1.125rem' }} />
    <Typography variant="body2">
      Tim kami membalas Senin sampai Sabtu, 08:00 sampai 20:00 WIB. Laporan di luar jam itu dibalas di hari kerja
      berikutnya.
    </Typography>
  </Stack>
);
