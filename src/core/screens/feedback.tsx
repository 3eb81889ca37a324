/*
 * Shows messages and errors one at a time in a bar above the bottom of the screen. `FeedbackHost`
 * keeps the waiting messages in its state and passes two functions down through context, which
 * screens get from `useFeedback`. The first message in the list is the one on show; dismissing it
 * brings up the next. An error that carries technical details also offers a button that opens them
 * in a dialog, so the host must itself stand where `useNavigator` works.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Portal from '@mui/material/Portal';
import Snackbar from '@mui/material/Snackbar';
import SnackbarContent from '@mui/material/SnackbarContent';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { createContext, type ReactNode, use, useCallback, useMemo, useState } from 'react';
import { AppError, errorMessageText } from '../errors.ts';
import { reportError } from './error-reports.ts';

interface Message {
  /**
   * Key of the bar: a new id mounts a new Snackbar, so each message gets its full time.
   */
  id: number;
  text: string;
  isError: boolean;
  seconds: number;
  action?: { label: string; run: () => void };
}

interface MessageOptions {
  seconds?: number;
  action?: Message['action'];
}

interface Feedback {
  showMessage(text: string, options?: MessageOptions): void;
  showError(error: unknown): void;
}

/**
 * Null outside a `FeedbackHost`, which `useFeedback` turns into an error at once.
 */
const FeedbackContext = createContext<Feedback | null>(null);

/** The one bar at the bottom in which the app says what happened. */
export function useFeedback(): Feedback {
  const feedback = use(FeedbackContext);
  if (!feedback) throw new Error('no feedback bar around this screen');
  return feedback;
}

/** Errors wait for their turn, so that none is missed. Of other messages only the newest is worth reading. */
export function FeedbackHost({ children }: { children: ReactNode }) {
  const navigator = useNavigator();
  const [messages, setMessages] = useState<readonly Message[]>([]);
  // Keeps the errors in order and at most one other message, which is last: with error A and
  // message B waiting, a new message C leaves A, C. The updater form lets calls made before the
  // next render build on each other. Adding the list's length gives two errors noted in the same
  // millisecond different ids.
  const add = useCallback(
    (message: Omit<Message, 'id'>) =>
      setMessages((waiting) => [
        ...waiting.filter(({ isError }) => isError),
        { ...message, id: Date.now() + waiting.length },
      ]),
    [],
  );
  const dismiss = () => setMessages((waiting) => waiting.slice(1));

  // Stays the same object while messages come and go, so that screens using the context aren't
  // drawn again for every bar.
  const feedback = useMemo<Feedback>(
    () => ({
      showMessage: (text, { seconds = 4, action } = {}) => add({ text, isError: false, seconds, action }),
      showError: (error) => {
        reportError('shown', error);
        const text = errorMessageText(error);
        // Only an `AppError` can bring details. With them the bar stays 12 seconds instead of 4,
        // to leave time for its button; empty details count as none.
        const details = error instanceof AppError ? error.details : undefined;
        const openDetails = () =>
          void navigator.showDialog(<TechnicalDetailsDialog message={text} details={details ?? ''} />);
        add({
          text,
          isError: true,
          seconds: details ? 12 : 4,
          action: details ? { label: 'Detail teknis', run: openDetails } : undefined,
        });
      },
    }),
    [add, navigator],
  );

  // An error on show ignores taps elsewhere and stays until its time is up or its button is
  // pressed; other messages leave at such a tap.
  const shown = messages[0];
  return (
    <FeedbackContext value={feedback}>
      {children}
      {shown && (
        // Beside an open dialog, not under it: there a screen reader would pass over it.
        <Portal>
          <Snackbar
            key={shown.id}
            open
            autoHideDuration={shown.seconds * 1000}
            onClose={(_, reason) => {
              // Whoever goes on working has read it, and may need what lies under the bar.
              if (reason !== 'clickaway' || !shown.isError) dismiss();
            }}
            // Clear of the screen's main button, which is often the next thing to tap.
            sx={{ bottom: { xs: 88, sm: 88 } }}
          >
            <SnackbarContent
              data-testid={shown.isError ? 'error-bar' : 'message-bar'}
              message={shown.text}
              sx={shown.isError ? { bgcolor: 'error.main', color: 'error.contrastText' } : undefined}
              action={
                shown.action && (
                  <Button
                    color="inherit"
                    onClick={() => {
                      // Dismiss first: an action may show a message of its own, which would take
                      // the place of a plain one, and a later `dismiss` would then remove that new
                      // message.
                      dismiss();
                      shown.action?.run();
                    }}
                  >
                    {shown.action.label}
                  </Button>
                )
              }
            />
          </Snackbar>
        </Portal>
      )}
    </FeedbackContext>
  );
}

/** For the user to photograph or copy for support. */
function TechnicalDetailsDialog({ message, details }: { message: string; details: string }) {
  const close = useClose();
  // Here `navigator` is the browser's own, not the one that `FeedbackHost` opens dialogs with. The
  // dialog closes only after the text has been copied.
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
          sx={{ my: 1.5, fontFamily: 'monospace', fontSize: 12, whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' }}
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
