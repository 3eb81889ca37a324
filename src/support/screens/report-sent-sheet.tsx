/*
 * Tells the user how a report ended up, with the ticket number alone choosing the icon, the title
 * and the buttons. A number means the server has the report; null means it is stored on the device
 * and still waits for a connection. The sheet closes with true from its main button, and copying
 * the number leaves it open.
 */
import Sent from '@mui/icons-material/CheckCircleOutlined';
import Waiting from '@mui/icons-material/ScheduleOutlined';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';
import { useFeedback } from '../../screen_pieces/feedback.tsx';

/** Closes with true when the user wants to see the report. */
export function ReportSentSheet({ number }: { number: string | null }) {
  const close = useClose<boolean>();
  const { showMessage } = useFeedback();
  const copy = async (text: string) => {
    // The wait keeps the message from announcing a copy before the clipboard has taken the text.
    await navigator.clipboard.writeText(text);
    showMessage('Nomor tiket disalin.');
  };
  return (
    <>
      <DialogContent sx={{ pb: 0, textAlign: 'center' }}>
        {number ? <Sent color="success" fontSize="large" /> : <Waiting color="warning" fontSize="large" />}
      </DialogContent>
      <DialogTitle sx={{ textAlign: 'center' }}>
        {number
          ? `Laporan terkirim. Nomor tiket ${number}.`
          : 'Tersimpan, akan terkirim otomatis saat internet tersambung.'}
      </DialogTitle>
      <DialogActions sx={{ p: 2, '& > *': { flexGrow: 1 } }}>
        {number && <Button onClick={() => copy(number)}>Salin nomor</Button>}
        <Button variant="contained" onClick={() => close(true)}>
          Lihat laporan
        </Button>
      </DialogActions>
    </>
  );
}
