import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Portal from '@mui/material/Portal';
import Snackbar from '@mui/material/Snackbar';
import SnackbarContent from '@mui/material/SnackbarContent';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { createContext, type ReactNode, use, useMemo, useRef, useState } from 'react';
import { AppError, errorMessageText } from '../core/errors.ts';
import { reportError } from './error-reports.ts';

interface Message {
  id: number;
  text: string;
  isError: boolean;
  seconds: number;
  /** The stable key of its bar. */
  barId: string;
  action?: { label: string; run: () => void };
}

interface MessageOptions {
  seconds?: number;
  barId?: string;
  action?: Message['action'];
}

interface Feedback {
  showMessage(text: string, options?: MessageOptions): void;
  /** Gives what takes the complaint back, for when it has become untrue. */
  showError(error: unknown): () => void;
}

const FeedbackContext = createContext<Feedback | null>(null);

/** The one bar in which the app says what happened. */
export function useFeedback(): Feedback {
  const feedback = use(FeedbackContext);
  if (!feedback) throw new Error('no feedback bar around this screen');
  return feedback;
}

interface FeedbackHostProps {
  /** Tells the maker of an error that nobody has foreseen; left out where nothing can be told. */
  onReport?: (errorMessage: string) => void;
  children: ReactNode;
}

/** Errors wait for their turn, so that none is missed. Of other messages only the newest is worth reading. */
export function FeedbackHost({ onReport, children }: FeedbackHostProps) {
  const navigator = useNavigator();
  const [messages, setMessages] = useState<readonly Message[]>([]);
  const nextId = useRef(1);

  const feedback = useMemo<Feedback>(() => {
    const add = (message: Omit<Message, 'id'>) => {
      const id = nextId.current++;
      setMessages((waiting) => [...waiting.filter(({ isError }) => isError), { ...message, id }]);
      return () => setMessages((waiting) => waiting.filter((other) => other.id !== id));
    };
    return {
      showMessage: (text, { seconds = 4, barId = 'message-bar', action } = {}) => {
        add({ text, isError: false, seconds, barId, action });
      },
      showError: (error) => {
        reportError('shown', error);
        const text = errorMessageText(error);
        const details = error instanceof AppError ? error.details : undefined;
        const openDetails = () =>
          void navigator.showDialog(<TechnicalDetailsDialog message={text} details={details ?? ''} />);
        const offerReport =
          onReport && !(error instanceof AppError) ? { label: 'Laporkan', run: () => onReport(text) } : undefined;
        return add({
          text,
          isError: true,
          seconds: details ? 12 : 4,
          barId: 'error-bar',
          action: details ? { label: 'Detail teknis', run: openDetails } : offerReport,
        });
      },
    };
  }, [navigator, onReport]);

  const shown = messages[0];
  return (
    <FeedbackContext value={feedback}>
      {children}
      {shown && (
        <FeedbackBar key={shown.id} message={shown} onDone={() => setMessages((waiting) => waiting.slice(1))} />
      )}
    </FeedbackContext>
  );
}

/** Over the title, which everybody knows by then: further down there is always something to read or to tap. */
function FeedbackBar({ message, onDone }: { message: Message; onDone: () => void }) {
  const { text, isError, seconds, barId, action } = message;
  return (
    // Beside an open dialog, not under it: there a screen reader would pass over it.
    <Portal>
      <Snackbar
        open
        anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
        autoHideDuration={seconds * 1000}
        onClose={(_, reason) => {
          // Whoever goes on working has read it.
          if (reason !== 'clickaway' || !isError) onDone();
        }}
        onClick={onDone}
        // The way back stays free.
        sx={{ top: { xs: 8, sm: 8 }, left: { xs: 52, sm: '50%' } }}
      >
        <SnackbarContent
          data-testid={barId}
          message={text}
          sx={isError ? { bgcolor: 'error.main', color: 'error.contrastText' } : undefined}
          action={
            action && (
              <Button color="inherit" onClick={action.run}>
                {action.label}
              </Button>
            )
          }
        />
      </Snackbar>
    </Portal>
  );
}

/** For the user to photograph or copy for support. */
function TechnicalDetailsDialog({ message, details }: { message: string; details: string }) {
  const close = useClose();
  const copy = async () => {
    await navigator.clipboard.writeText(`${message}\n${details}`);
    close();
  };
  return (
    <>
      <DialogTitle>Detail teknis</DialogTitle>
      <DialogContent>
        <Typography>{message}</Typography>
        <Typography
          data-testid="technical-detail"
          sx={{
            my: 1.5,
            fontFamily: 'monospace',
            fontSize: '0.75rem',
            whiteSpace: 'pre-wrap',
            overflowWrap: 'anywhere',
          }}
        >
          {details}
        </Typography>
        <Typography variant="body2">Foto layar ini atau tekan Salin, lalu kirim ke tim Kovani.</Typography>
      </DialogContent>
      <DialogActions>
        <Button onClick={copy}>Salin</Button>
        <Button onClick={() => close()}>Tutup</Button>
      </DialogActions>
    </>
  );
}
