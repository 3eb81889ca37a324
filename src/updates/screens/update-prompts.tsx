import { useIsFirstCovered, useNavigator } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { updates, useUpdates } from './app-updates.ts';
import { UpdateOfferDialog } from './update-offer-dialog.tsx';
import { UpdateScreen } from './update-screen.tsx';

/**
 * Looks for new versions, and tells of one when nobody is in the middle of something else. A component of its own: it is
 * drawn whenever a first screen is opened or closed, and nothing else needs to be.
 */
export function UpdatePrompts({ isSignedIn }: { isSignedIn: boolean }) {
  const { push, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const isBusy = useIsFirstCovered();
  const decision = useUpdates((state) => state.decision);
  const isOffered = useRef(false);

  const start = useEffectEvent(async () => {
    await updates.start();
    const { info } = updates.current();
    if (info !== null) showMessage(info);
  });

  const prompt = useEffectEvent(async () => {
    const action = updates.updateActionNow(isBusy);
    if (action === 'block') updates.markBlockShown();
    if (action !== 'offer' || !isSignedIn || isOffered.current || !decision?.file) return;
    isOffered.current = true;
    try {
      const isWanted = await showDialog<boolean>(<UpdateOfferDialog feed={decision.feed} file={decision.file} />);
      await updates.postponeUpdate();
      if (isWanted) void push(<UpdateScreen startDownload />);
    } finally {
      isOffered.current = false;
    }
  });

  const look = useEffectEvent(async () => {
    await updates.checkIfDue();
    await prompt();
  });

  useEffect(() => {
    // Why a store can't be opened is told elsewhere.
    const started = start().catch(() => undefined);
    // The first seconds belong to whoever has opened the app.
    const timer = setTimeout(() => void started.then(look), 5000);
    const onReturn = () => {
      if (document.hidden) return;
      void updates.resumePendingInstall();
      void started.then(look);
    };
    document.addEventListener('visibilitychange', onReturn);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', onReturn);
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them can make it the right moment
  useEffect(() => {
    // Who only passes the first screen on the way to the next sale isn't stopped.
    const timer = setTimeout(prompt, 500);
    return () => clearTimeout(timer);
  }, [isBusy, isSignedIn, decision]);
  return null;
}
