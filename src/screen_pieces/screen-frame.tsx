/*
 * Catches errors thrown while the screens inside are drawn, reports them, and shows a message with
 * a retry button instead. Retrying first resets the failed queries, then clears the stored error,
 * which draws the children again.
 */
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { useQueryErrorResetBoundary } from '@tanstack/react-query';
import { useLeave } from 'kovani_mobile_ui';
import { Component, type ReactNode } from 'react';
import { errorMessageText } from '../core/errors.ts';
import { reportError } from './error-reports.ts';
import { FullPageMessage } from './full-page-message.tsx';

/** Stands around every screen: when one can't be drawn, it says why and offers the way on. */
export function ScreenFrame({ children }: { children: ReactNode }) {
  // Taken here because the boundary is a class and can't use hooks.
  const { reset } = useQueryErrorResetBoundary();
  return <ErrorBoundary onReset={reset}>{children}</ErrorBoundary>;
}

interface ErrorBoundaryProps {
  onReset: () => void;
  children: ReactNode;
}

class ErrorBoundary extends Component<ErrorBoundaryProps, { error: unknown }> {
  override state: { error: unknown } = { error: null };

  /**
   * Runs while React is still drawing, so it only stores the error; reporting is a side effect and
   * waits for `componentDidCatch`.
   */
  static getDerivedStateFromError(error: unknown) {
    return { error };
  }

  override componentDidCatch(error: unknown) {
    reportError('screen', error);
  }

  /**
   * The queries must be reset first: otherwise the screen could throw the same stored error again.
   */
  private readonly retry = () => {
    this.props.onReset();
    this.setState({ error: null });
  };

  override render() {
    const { error } = this.state;
    return error === null ? this.props.children : <BrokenScreen error={error} onRetry={this.retry} />;
  }
}

function BrokenScreen({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  // Where there is nothing to leave to, only the retry button shows.
  const leave = useLeave();
  return (
    <Stack sx={{ minHeight: '50dvh' }}>
      <FullPageMessage title="Layar ini tidak bisa ditampilkan" text={errorMessageText(error)}>
        <Button variant="contained" onClick={onRetry}>
          Coba lagi
        </Button>
        {leave && <Button onClick={leave}>Kembali</Button>}
      </FullPageMessage>
    </Stack>
  );
}
