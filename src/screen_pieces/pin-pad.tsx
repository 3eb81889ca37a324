import Backspace from '@mui/icons-material/BackspaceOutlined';
import Check from '@mui/icons-material/Check';
import HourglassEmpty from '@mui/icons-material/HourglassEmpty';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { type ComponentType, memo, type Ref, useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { longestPin } from '../core/account-checks.ts';
import { isCovered } from './is-covered.ts';
import { useEnterKey } from './use-enter-key.ts';

const shortestPin = 4;

interface PinPadProps {
  /** While a PIN is being checked no digit is taken. */
  busy: boolean;
  keyHeight: number;
  onSubmit: (pin: string) => void;
}

/** The keys with which staff type their PIN, or those of a computer; the entry is gone as soon as it has been handed over. */
export function PinPad({ busy, keyHeight, onSubmit }: PinPadProps) {
  const [pin, setPin] = useState('');
  const isBusy = useRef(busy);
  useEffect(() => {
    isBusy.current = busy;
  });
  const typeDigit = useCallback((digit: string) => {
    // One more than there can be shows that it is no PIN, but what a scanner has read.
    if (!isBusy.current) setPin((typed) => (typed.length <= longestPin ? typed + digit : typed));
  }, []);
  const submit = () => {
    if (busy || pin.length < shortestPin) return;
    setPin('');
    if (pin.length <= longestPin) onSubmit(pin);
  };
  const deleteDigit = useCallback(() => setPin((typed) => typed.slice(0, -1)), []);

  const frame = useRef<HTMLDivElement>(null);
  const ok = useEnterKey();
  const press = useEffectEvent(({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
    if (ctrlKey || altKey || metaKey || isCovered(frame.current)) return;
    if (/^[0-9]$/.test(key)) typeDigit(key);
    if (key === 'Backspace') deleteDigit();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);

  return (
    // A digit that was clicked doesn't keep the focus: Enter would press it again.
    <Stack ref={frame} data-keys onMouseDown={(event) => event.preventDefault()} sx={{ gap: 1.5 }}>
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
        {[...'123456789'].map((digit) => (
          <PinKey key={digit} label={digit} height={keyHeight} onPress={typeDigit} />
        ))}
        <PinKey label="Hapus" height={keyHeight} onPress={deleteDigit} icon={Backspace} />
        <PinKey label="0" height={keyHeight} onPress={typeDigit} />
        <PinKey ref={ok} label="OK" height={keyHeight} onPress={submit} icon={busy ? HourglassEmpty : Check} />
      </Box>
    </Stack>
  );
}

interface PinKeyProps {
  label: string;
  height: number;
  icon?: ComponentType;
  onPress: (label: string) => void;
  ref?: Ref<HTMLButtonElement>;
}

/** Drawn once, and not again for each digit that is typed. */
const PinKey = memo(({ label, height, icon: Icon, onPress, ref }: PinKeyProps) => (
  <Button
    ref={ref}
    variant="outlined"
    aria-label={label}
    onClick={() => onPress(label)}
    // In a split screen, three of them share half of a phone's width.
    sx={{ height, minHeight: 0, minWidth: 0, px: 0, fontSize: 26, fontWeight: 400, bgcolor: 'background.paper' }}
  >
    {Icon ? <Icon /> : label}
  </Button>
));
