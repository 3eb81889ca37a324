/*
 * A keypad for entering a PIN, with a row of dots that shows how many digits are in. The digits
 * live only in this component's state until OK hands them to `onSubmit`; the caller checks them
 * and sets `busy` meanwhile.
 */
import Backspace from '@mui/icons-material/BackspaceOutlined';
import Check from '@mui/icons-material/Check';
import HourglassEmpty from '@mui/icons-material/HourglassEmpty';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { type ReactNode, useState } from 'react';

/**
 * Below this OK does nothing; at `longestPin` further digits are dropped.
 */
const shortestPin = 4;
const longestPin = 8;

interface PinPadProps {
  /** While a PIN is being checked no digit is taken. */
  busy: boolean;
  keyHeight: number;
  onSubmit: (pin: string) => void;
}

/** The keys with which staff type their PIN; the entry is gone as soon as it has been handed over. */
export function PinPad({ busy, keyHeight, onSubmit }: PinPadProps) {
  const [pin, setPin] = useState('');
  const typeDigit = (digit: string) => {
    // The updater form counts two quick taps even when no render came between them.
    if (!busy) setPin((typed) => (typed.length < longestPin ? typed + digit : typed));
  };
  const submit = () => {
    // The OK key is never greyed out, so this check alone stops a short PIN or a second submit.
    if (busy || pin.length < shortestPin) return;
    // Clears the state only; `pin` still holds the typed digits of this render for the call below.
    setPin('');
    onSubmit(pin);
  };
  const key = (label: string, action: () => void, content: ReactNode = label) => (
    <Button
      key={label}
      variant="outlined"
      aria-label={label}
      onClick={action}
      sx={{ height: keyHeight, minHeight: 0, fontSize: 26, fontWeight: 400 }}
    >
      {content}
    </Button>
  );

  // Two digits give four dots, two of them filled; six digits give six filled dots. The status
  // text names only the count, so a screen reader doesn't speak the PIN from it.
  return (
    <Stack sx={{ gap: 1.5 }}>
      <Stack
        role="status"
        direction="row"
        aria-label={`PIN terisi ${pin.length} digit`}
        sx={{ justifyContent: 'center', gap: 1.5 }}
      >
        {Array.from({ length: Math.max(shortestPin, pin.length) }, (_, index) => (
          <Box
            // biome-ignore lint/suspicious/noArrayIndexKey: a dot is its place
            key={index}
            sx={{
              width: 16,
              height: 16,
              borderRadius: '50%',
              border: 2,
              borderColor: index < pin.length ? 'secondary.main' : 'text.disabled',
              bgcolor: index < pin.length ? 'secondary.main' : undefined,
            }}
          />
        ))}
      </Stack>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: 1.5 }}>
        {[...'123456789'].map((digit) => key(digit, () => typeDigit(digit)))}
        {key('Hapus', () => setPin((typed) => typed.slice(0, -1)), <Backspace />)}
        {key('0', () => typeDigit('0'))}
        {key('OK', submit, busy ? <HourglassEmpty /> : <Check />)}
      </Box>
    </Stack>
  );
}
