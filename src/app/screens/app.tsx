/*
 * Starts the user interface on top of a worker and chooses what to draw from the state of the
 * store connection. While the store is opening or open, the usual screens stand inside the
 * providers for readings, navigation and feedback. A lost store gets its own page within the same
 * providers, whereas a store open elsewhere or failed for another reason gets a plain page outside
 * them. `showApp` makes the one connection that `App` follows.
 */
import Button from '@mui/material/Button';
import CssBaseline from '@mui/material/CssBaseline';
import { ThemeProvider } from '@mui/material/styles';
import { QueryClientProvider } from '@tanstack/react-query';
import { buildTheme, type ColorScheme, NavigatorProvider, NavigatorView } from 'kovani_mobile_ui';
import { type ReactNode, useCallback } from 'react';
import { createRoot } from 'react-dom/client';
import { errorText, hasCode } from '../../core/errors.ts';
import { watchUncaughtErrors } from '../../screen_pieces/error-reports.ts';
import { FeedbackHost } from '../../screen_pieces/feedback.tsx';
import { FullPageMessage } from '../../screen_pieces/full-page-message.tsx';
import { ScreenFrame } from '../../screen_pieces/screen-frame.tsx';
import { readings } from '../../screen_pieces/use-read.ts';
import { useReport } from '../../support/screens/ticket-screen.tsx';
import { LostStore } from './lost-store.tsx';
import { Screens } from './root-screen.tsx';
import { StoreConnection, useStoreConnection } from './store-connection.ts';

/** Made while the app is built; see vite.config.ts. */
declare const colorSchemes: { light: ColorScheme; dark: ColorScheme };

const theme = buildTheme(colorSchemes);

/** The app is drawn under the start page, which goes as soon as there is something to show. */
export function showApp(worker: Worker): void {
  const connection = new StoreConnection(worker);
  watchUncaughtErrors();
  // The first call takes away the start page and ends the watching. The callback uses
  // `stopWaiting`, so `watch` has to return before it calls back: within `watch` itself the const
  // would have no value yet.
  const stopWaiting = connection.watch(() => {
    stopWaiting();
    document.getElementById('start')?.remove();
  });
  createRoot(document.getElementById('app') as HTMLElement).render(<App connection={connection} />);
}

/** The app's frame: the first screen and all that is opened over it, or why there is none. */
function App({ connection }: { connection: StoreConnection }) {
  const store = useStoreConnection(connection);
  // A lost store is also a failed one, so the plain failure page below has to exclude it, or both
  // would be drawn.
  const isLost = store.state === 'failed' && hasCode(store.error, 'STORE_LOST');
  // Chosen as a component, because a hook can't be called under a condition: with a lost store
  // `useReport` isn't called at all. A change from one to the other makes React build everything
  // inside anew.
  const Feedback = isLost ? FeedbackHost : FeedbackWithReports;
  return (
    <ThemeProvider theme={theme} noSsr>
      <CssBaseline />
      {(store.state === 'opening' || store.state === 'open' || isLost) && (
        <QueryClientProvider client={readings}>
          <NavigatorProvider>
            <Feedback>
              <ScreenFrame>
                {isLost ? (
                  <NavigatorView
                    first={
                      <FullPage>
                        <LostStore connection={connection} text={errorText(store.error)} />
                      </FullPage>
                    }
                    frame={ScreenFrame}
                  />
                ) : (
                  <Screens />
                )}
              </ScreenFrame>
            </Feedback>
          </NavigatorProvider>
        </QueryClientProvider>
      )}
      {store.state === 'elsewhere' && (
        <FullPage>
          <FullPageMessage
            title="Aplikasi sudah terbuka di jendela lain"
            text="Data toko hanya bisa dibuka di satu jendela. Pakai jendela itu, atau tutup dulu: layar ini lalu lanjut sendiri."
          />
        </FullPage>
      )}
      {store.state === 'failed' && !isLost && <StartFailure error={store.error} />}
    </ThemeProvider>
  );
}

/**
 * Has to stand inside the providers, since what it calls may only be used below them. The shown
 * message goes into the text of the report.
 */
function FeedbackWithReports({ children }: { children: ReactNode }) {
  const report = useReport();
  // Stays the same function as long as `report` does, so the host isn't handed a new one at each
  // drawing. `void` leaves the promise unawaited.
  const reportError = useCallback(
    (message: string) => void report({ lastScreen: 'error', category: 'APP_ERROR', text: `Muncul pesan: ${message}` }),
    [report],
  );
  return <FeedbackHost onReport={reportError}>{children}</FeedbackHost>;
}

/**
 * Drawn outside the providers for readings, navigation and feedback, so nothing in here may count
 * on them. Trying again loads the whole page anew, and the copied text is the very one on show.
 */
function StartFailure({ error }: { error: unknown }) {
  const text = errorText(error);
  return (
    <FullPage>
      <FullPageMessage title="Aplikasi tidak bisa dibuka" text={text}>
        <Button variant="contained" onClick={() => window.location.reload()}>
          Coba lagi
        </Button>
        <Button onClick={() => navigator.clipboard.writeText(text)}>Salin pesan</Button>
      </FullPageMessage>
    </FullPage>
  );
}

/**
 * Uses the height that is visible at the moment, which in mobile browsers changes as their bars
 * come and go.
 */
const FullPage = ({ children }: { children: ReactNode }) => <div style={{ height: '100dvh' }}>{children}</div>;
