export * from './layout.tsx';
export {
  type Navigator,
  NavigatorProvider,
  NavigatorView,
  Pane,
  useClose,
  useClosed,
  useLeave,
  useLeaveCheck,
  useNavigator,
  useStayOpen,
} from './navigator.tsx';
export { buildTheme } from './theme.ts';
