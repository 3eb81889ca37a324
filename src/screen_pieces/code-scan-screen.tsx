import Check from '@mui/icons-material/Check';
import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { MinHeightScroll, Screen, useClose } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { errorMessageText } from '../core/errors.ts';
import { watchCodes } from '../platform/browser/code-camera.ts';
import { reportError } from './error-reports.ts';
import { isCovered } from './is-covered.ts';
import { isRepeatedScan, type Scan } from './repeated-scan.ts';
import { scanSignal } from './scan-signal.ts';
import { useScanner } from './scanner-keys.tsx';

interface CodeScanScreenProps {
  title: string;
  /**
   * Gives what to say about the code, or refuses it with an error. Without a handler the first code closes the screen
   * and is its result.
   */
  onCode?: (code: string) => Promise<string>;
}

interface Answer {
  text: string;
  isRefusal: boolean;
}

/** Takes one code after another, from the camera or typed in. */
export function CodeScanScreen({ title, onCode }: CodeScanScreenProps) {
  const close = useClose<string>();
  const [typed, setTyped] = useState('');
  const [count, setCount] = useState(0);
  const [answer, setAnswer] = useState<Answer | null>(null);
  const accepted = useRef<Scan | null>(null);
  const field = useRef<HTMLInputElement>(null);

  const accept = async (text: string) => {
    const scan = { code: text.trim(), at: Date.now() };
    if (scan.code === '' || isRepeatedScan(accepted.current, scan)) return;
    accepted.current = scan;
    scanSignal.read();
    setTyped('');
    if (!onCode) return close(scan.code);
    try {
      setAnswer({ text: await onCode(scan.code), isRefusal: false });
    } catch (error) {
      reportError('shown', error);
      scanSignal.refused();
      setAnswer({ text: errorMessageText(error), isRefusal: true });
    }
    setCount((handled) => handled + 1);
  };

  useScanner({
    read: async (code) => {
      await accept(code);
      return null;
    },
  });

  return (
    <Screen
      title={title}
      fixed
      actions={
        <Button onClick={() => close()} sx={{ flexShrink: 0 }}>
          {count === 0 ? 'Tutup' : `Selesai (${count})`}
        </Button>
      }
    >
      <MinHeightScroll minHeight={200}>
        {/* A scanner that types then needs no tap. */}
        <CameraView onCode={accept} onFailed={() => field.current?.focus()} />
        {answer && (
          <Alert
            icon={false}
            severity={answer.isRefusal ? 'error' : 'success'}
            variant={answer.isRefusal ? 'filled' : 'standard'}
            data-testid="scan-message"
            sx={{ borderRadius: 0, fontSize: '1rem' }}
          >
            {answer.text}
          </Alert>
        )}
        <Stack
          component="form"
          direction="row"
          onSubmit={(event) => {
            event.preventDefault();
            // Also when it is a repeated scan: the next one must not be written behind it.
            setTyped('');
            void accept(typed);
          }}
          sx={{ p: 2, gap: 1, alignItems: 'center' }}
        >
          <TextField
            inputRef={field}
            label="Ketik / scanner"
            value={typed}
            onChange={(event) => setTyped(event.target.value.toUpperCase())}
            slotProps={{
              htmlInput: {
                autoCapitalize: 'characters',
                autoComplete: 'off',
                enterKeyHint: 'done',
                // However a scanner ends its codes, they are taken as any other.
                'data-takes-codes': false,
              },
            }}
          />
          <IconButton type="submit" color="primary" aria-label="OK">
            <Check />
          </IconButton>
        </Stack>
      </MinHeightScroll>
    </Screen>
  );
}

/** In the words of the person who holds the phone. */
const cameraProblems: Readonly<Record<string, string>> = {
  NotAllowedError: 'izin kamera ditolak',
  NotFoundError: 'tidak ada kamera',
  NotReadableError: 'sedang dipakai aplikasi lain',
  NotSupportedError: 'browser ini tidak bisa membaca barcode',
};

interface CameraViewProps {
  onCode: (code: string) => void;
  onFailed: () => void;
}

function CameraView({ onCode, onFailed }: CameraViewProps) {
  const view = useRef<HTMLVideoElement>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const report = useEffectEvent((code: string) => {
    if (!isCovered(view.current)) onCode(code);
  });
  const fail = useEffectEvent((error: Error) => {
    setProblem(cameraProblems[error.name] ?? error.name);
    onFailed();
  });
  useEffect(() => {
    const watching = watchCodes(view.current as HTMLVideoElement, (code) => report(code));
    watching.catch((error: Error) => fail(error));
    return () => {
      watching.then(
        (stop) => stop(),
        () => undefined,
      );
    };
  }, []);

  return (
    <Box sx={{ flexGrow: 1, minHeight: 0, bgcolor: 'common.black', color: 'common.white' }}>
      {problem ? (
        <Stack sx={{ height: '100%', p: 3, justifyContent: 'center', textAlign: 'center' }}>
          <Typography>Kamera tidak bisa dipakai ({problem}). Ketik nomor di bawah atau pakai scanner.</Typography>
        </Stack>
      ) : (
        <video
          ref={view}
          autoPlay
          muted
          playsInline
          style={{ width: '100%', height: '100%', objectFit: 'cover', display: 'block' }}
        />
      )}
    </Box>
  );
}
