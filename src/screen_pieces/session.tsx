import { useNavigator } from 'kovani_mobile_ui';
import { createContext, type ReactNode, use, useLayoutEffect, useState } from 'react';
import { isMechanic, sessionHasPermission } from '../core/access.ts';
import type { Permission } from '../core/config/roles.ts';
import type { ScreenSession } from '../core/session.ts';
import type { Operation } from './call.ts';

const SessionContext = createContext<ScreenSession | null>(null);

interface SessionProviderProps {
  /** Null while nobody is signed in. */
  session: ScreenSession | null;
  children: ReactNode;
}

/** Stands around the navigator and tells every screen who works here. What a user had open closes with the session. */
export function SessionProvider({ session, children }: SessionProviderProps) {
  const { backToFirst } = useNavigator();
  // Screens on their way out still ask for the user that they were opened by.
  const [latest, setLatest] = useState(session);
  if (session && session !== latest) setLatest(session);
  const userId = session?.userId;
  // Before the effects of screens: what one opens for the new user stays.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user begins with the first screen as well
  useLayoutEffect(() => backToFirst(), [userId, backToFirst]);
  return <SessionContext value={latest}>{children}</SessionContext>;
}

/** Who is signed in; for everything that only a signed-in user gets to see. */
export function useSession(): ScreenSession {
  const session = use(SessionContext);
  if (!session) throw new Error('nobody is signed in');
  return session;
}

/** Whether the user's first screen is that of a mechanic, from where no settings open; false while nobody is signed in. */
export function useIsMechanic(): boolean {
  const session = use(SessionContext);
  return session !== null && isMechanic(session);
}

/** Whether the signed-in user holds a right: `useMay('shift.manage')`. */
export const useMay = (permission: Permission): boolean => sessionHasPermission(useSession(), permission);

/**
 * Whether the signed-in user gets an answer from all of these: `useMayCall()(call.sales.loadTransactions)`. What leads to a
 * screen asks for what that one reads first.
 */
export function useMayCall(): (...operations: readonly Operation<never, unknown>[]) => boolean {
  const { closedDoors } = useSession();
  return (...operations) => operations.every(({ name }) => !closedDoors.includes(name));
}
