import Box from '@mui/material/Box';
import Typography from '@mui/material/Typography';
import { QrPicture } from '../../printing/screens/qr-picture.tsx';

/** A code with which a device can join the store: for its camera, and for who types it. */
export const JoinCode = ({ code }: { code: string }) => (
  <Box sx={{ my: 2, textAlign: 'center' }}>
    <Box sx={{ maxWidth: 260, mx: 'auto' }}>
      <QrPicture text={code} label="Kode QR untuk bergabung" />
    </Box>
    <Typography
      data-testid="join-code"
      // Two groups of letters on a line.
      sx={{
        mt: 2,
        mx: 'auto',
        maxWidth: '10ch',
        fontSize: 'min(2rem, 9vw)',
        fontFamily: 'monospace',
        fontWeight: 700,
        lineHeight: 1.2,
      }}
    >
      {code}
    </Typography>
  </Box>
);
