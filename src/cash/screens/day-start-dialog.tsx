/*
 * Offers thirteen full hours as radio buttons and hands the picked one back to whoever opened the
 * dialog. A pick closes it at once through useClose with that hour as the result, so there is no
 * save step here, while Batal closes it without a value. Storing the hour is left to the opener.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import FormControlLabel from '@mui/material/FormControlLabel';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import { useClose } from 'kovani_mobile_ui';
import { pad2 } from '../../core/formats.ts';

const title = 'Ganti hari laci';
const usualHour = 4;

/**
 * Also serves as the React key of each option, so it must stay distinct for every hour offered.
 */
export const dayStartText = (hour: number): string => `jam ${pad2(hour)}:00`;

/** Gives the hour at which the drawer shall change days. */
export function DayStartDialog({ current }: { current: number }) {
  const close = useClose<number>();
  // The list runs from 0 to 12, and hour 4 gets the suffix " (bawaan)". The radio group reports
  // its value as a string, hence Number() before closing: picking 5 arrives as "5" and leaves as
  // 5.
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText>
          Laci kemarin ditutup dan laci baru dibuka pada jam ini. Pilih jam sesudah toko tutup.
        </DialogContentText>
        <RadioGroup aria-label={title} value={current} onChange={(_, hour) => close(Number(hour))}>
          {Array.from({ length: 13 }, (_, hour) => (
            <FormControlLabel
              key={dayStartText(hour)}
              data-testid={`cash-day-start-${hour}`}
              value={hour}
              control={<Radio />}
              label={dayStartText(hour) + (hour === usualHour ? ' (bawaan)' : '')}
              sx={{ minHeight: 48 }}
            />
          ))}
        </RadioGroup>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Batal</Button>
      </DialogActions>
    </>
  );
}
