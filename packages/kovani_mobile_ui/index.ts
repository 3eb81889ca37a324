export type { ColorScheme } from './color-schemes.ts';
export * from './layout.tsx';
export {
  type Navigator,
  NavigatorProvider,
  NavigatorView,
  Pane,
  useClose,
  useClosed,
  useIsFirstCovered,
  useLeave,
  useLeaveCheck,
  useMayLeave,
  useNavigator,
  useShownScreen,
  useStayOpen,
} from './navigator.tsx';
export { buildTheme, largeLetters, veryLow } from './theme.ts';
