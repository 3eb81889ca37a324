/*
 * Chooses the first screen from the loaded root state and hangs the app-wide notices beside the
 * navigator. A required update goes before everything else, then setting up the store, choosing
 * the outlet, signing in, and at last the home screen that suits the role. The session is provided
 * above the navigator, so screens that are pushed later can read it as well.
 */
import { NavigatorView } from 'kovani_mobile_ui';
import { isMechanic, sessionHasPermission } from '../../core/access.ts';
import type { UserSession } from '../../core/session.ts';
import { call } from '../../screen_pieces/call.ts';
import { ScannerKeys } from '../../screen_pieces/scanner-keys.tsx';
import { ScreenFrame } from '../../screen_pieces/screen-frame.tsx';
import { SessionProvider } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { OrderScreenContext } from '../../service_orders/screens/open-order.tsx';
import { SignInScreen } from '../../staff/screens/sign-in-screen.tsx';
import { DeviceOutletChooser } from '../../store/screens/device-outlet-chooser.tsx';
import { WelcomeScreen } from '../../store/screens/welcome-screen.tsx';
import { ReplyNotice } from '../../support/screens/reply-notice.tsx';
import { useUpdates } from '../../updates/screens/app-updates.ts';
import { UpdatePrompts } from '../../updates/screens/update-prompts.tsx';
import { UpdateRequiredScreen } from '../../updates/screens/update-required-screen.tsx';
import { LinkAnswersNotice } from '../../workshop/screens/link-answers-notice.tsx';
import { ServiceOrderDetailScreen } from '../../workshop/screens/service-order-detail-screen.tsx';
import type { RootState } from '../root-state.ts';
import { HomeMenu } from './home-menu.tsx';
import type { StoreFacts } from './home-tiles.tsx';
import { MechanicHome } from './mechanic-home.tsx';
import { PushedNews } from './pushed-news.tsx';

/** All screens, for whoever works here now. */
export function Screens() {
  // Undefined until the store has answered. The code below therefore has to cope with three cases:
  // no state yet, a state without a session, and a state with one.
  const root = useRead(call.app.loadRootState);
  const isUpdateRequired = useUpdates((state) => state.blockShown);
  // Notices that belong to a signed-in user wait for the session. Where the user's id is the key,
  // a change of user mounts the notice afresh, so nothing of the former user's state is carried
  // over.
  return (
    <SessionProvider session={root?.session ?? null}>
      <OrderScreenContext value={ServiceOrderDetailScreen}>
        <NavigatorView
          first={isUpdateRequired ? <UpdateRequiredScreen /> : <RootScreen root={root} />}
          frame={ScreenFrame}
        />
      </OrderScreenContext>
      <UpdatePrompts isSignedIn={Boolean(root?.session)} />
      {root?.session && <PushedNews key={root.session.userId} syncedAs={root.syncedAs} />}
      {root?.session && <ScannerKeys />}
      {root?.session && <ReplyNotice key={root.session.userId} />}
      {root?.session && sessionHasPermission(root.session, 'services.operate') && <LinkAnswersNotice />}
    </SessionProvider>
  );
}

/** Decides which screen a user sees first. It changes by itself when the store is set up or somebody signs in or out. */
function RootScreen({ root }: { root: RootState | undefined }) {
  const title = [root?.businessName, root?.outletName].filter(Boolean).join(' · ');
  // The order of these checks matters: a store that isn't set up has nobody to sign in, and the
  // outlet is settled before the session is looked at. A state that hasn't loaded passes both and
  // reaches the hidden sign-in.
  if (root && !root.setupComplete) return <WelcomeScreen />;
  if (root?.branchChoiceNeeded) return <DeviceOutletChooser {...root} />;
  if (!root?.session) {
    // Most starts lead here: the sign-in is drawn while the store still opens, and seen when that is sure.
    return (
      <div style={{ display: 'contents', visibility: root ? 'inherit' : 'hidden' }}>
        <SignInScreen businessName={title} />
      </div>
    );
  }
  // The title comes after the spread on purpose: it replaces the plain businessName with the
  // joined one, such as 'Name · Outlet'. The key resets the home screen when another user signs
  // in.
  return <Home key={root.session.userId} {...root} session={root.session} businessName={title} />;
}

/** Of whoever has signed in. */
function Home({ session, ...store }: StoreFacts & { session: UserSession }) {
  return isMechanic(session) ? <MechanicHome {...store} /> : <HomeMenu {...store} />;
}
