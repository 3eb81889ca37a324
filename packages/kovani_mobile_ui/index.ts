export * from './layout.tsx';
export {
  type Navigator,
  NavigatorProvider,
  NavigatorView,
  useCanClose,
  useClose,
  useNavigator,
  useStayOpen,
} from './navigator.tsx';
export { buildTheme } from './theme.ts';
