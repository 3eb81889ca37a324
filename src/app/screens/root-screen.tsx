import { call } from '../../core/screens/call.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { SignInScreen } from '../../staff/screens/sign-in-screen.tsx';
import { WelcomeScreen } from '../../store/screens/welcome-screen.tsx';
import { HomeMenu } from './home-menu.tsx';

/** Decides which screen a user sees first. It changes by itself when the store is set up or somebody signs in or out. */
export function RootScreen() {
  const root = useRead(call.app.loadRootState);

  if (!root) return null;
  const { setupComplete, session, businessName, outletName } = root;
  if (!setupComplete) return <WelcomeScreen />;
  if (!session) return <SignInScreen businessName={businessName} />;
  return <HomeMenu key={session.userId} session={session} businessName={businessName} outletName={outletName} />;
}
