import ArrowBack from '@mui/icons-material/ArrowBack';
import AppBar from '@mui/material/AppBar';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Toolbar from '@mui/material/Toolbar';
import Typography from '@mui/material/Typography';
import useMediaQuery from '@mui/material/useMediaQuery';
import { type CSSProperties, createContext, type ReactNode, use, useSyncExternalStore } from 'react';
import { useIsPane, useLeave } from './navigator.tsx';
import { largeLetters, veryLow } from './theme.ts';

/** From this width on a screen has room for a list and its detail side by side. */
export const useWideLayout = (): boolean => useMediaQuery('(min-width: 840px)', { noSsr: true });

interface ScreenProps {
  title: ReactNode;
  /** Buttons at the end of the title bar. */
  actions?: ReactNode;
  /** The floating button of a list. */
  floating?: ReactNode;
  /** Stays at the bottom while the content scrolls. */
  footer?: ReactNode;
  /** The content scrolls by itself, as long lists do. */
  fixed?: boolean;
  /** Left out while it is being read. */
  children?: ReactNode;
}

/** Has the keyboard, or is one. Dates and times are chosen, not typed. */
const typedIn = ':is(:read-write:focus:not([type^="date"], [type="time"]), [data-keys])';

/**
 * What stands still leaves room to read, and goes while somebody types. It goes and comes only once a tap is over: what is
 * tapped takes the focus first, and mustn't move from under the finger.
 */
const withLittleRoom = {
  flexShrink: 0,
  maxHeight: '40%',
  overflowY: 'auto',
  transition: 'max-height 0s 0.3s',
  [`*:has(${typedIn}) > &`]: { maxHeight: 0, transition: 'max-height 0s 0.1s' },
};

/** A whole screen, or a pane of one: title bar with the way back, and the content below it. */
export function Screen({ title, actions, floating, footer, fixed = false, children }: ScreenProps) {
  const leave = useLeave();
  const isPane = useIsPane();
  return (
    <Stack sx={{ height: isPane ? '100%' : '100dvh', position: 'relative', bgcolor: 'background.default' }}>
      <AppBar position="static" color="transparent" elevation={0} sx={{ [veryLow]: withLittleRoom }}>
        {/* What finds no room beside the title stands below it. */}
        <Toolbar sx={{ flexWrap: 'wrap', columnGap: 0.5, py: 0.5 }}>
          {leave && (
            <IconButton edge="start" aria-label="Kembali" onClick={leave}>
              <ArrowBack />
            </IconButton>
          )}
          <Typography
            component={isPane ? 'h2' : 'h1'}
            variant="h6"
            sx={{
              flex: '1 1 min(9rem, 200px)',
              minWidth: 0,
              // Two lines hold a receipt's number or the name of some goods, however large the user's letters are.
              ...clampLines(2),
              overflowWrap: 'anywhere',
            }}
          >
            {title}
          </Typography>
          {actions && (
            <Stack direction="row" sx={{ alignItems: 'center', maxWidth: '100%', ml: 'auto' }}>
              {actions}
            </Stack>
          )}
        </Toolbar>
      </AppBar>
      <Box component={isPane ? 'div' : 'main'} sx={{ flexGrow: 1, minHeight: 0, overflowY: fixed ? 'hidden' : 'auto' }}>
        {children}
      </Box>
      {footer && (
        <Box
          component={isPane ? 'div' : 'footer'}
          sx={{ borderTop: 1, borderColor: 'divider', bgcolor: 'background.paper', [veryLow]: withLittleRoom }}
        >
          {footer}
        </Box>
      )}
      {floating && (
        <Box sx={{ position: 'absolute', right: 16, bottom: 16, maxWidth: 'calc(100% - 32px)' }}>{floating}</Box>
      )}
    </Stack>
  );
}

/** Keeps lines short on a tablet: the content stands at the top centre, never wider than said. */
export function MaxWidthContainer({ maxWidth = 760, children }: { maxWidth?: number; children: ReactNode }) {
  return <Box sx={{ width: '100%', maxWidth, mx: 'auto', p: 2 }}>{children}</Box>;
}

const SightContext = createContext(true);

/** False in a pane for which there is no room now. What lies under another screen has no effects anyway. */
export const useIsInSight = (): boolean => use(SightContext);

interface TwoPaneLayoutProps {
  /** There is room for both. */
  isWide: boolean;
  /** What is given to it says where it stands. */
  list: (place?: CSSProperties) => ReactNode;
  detail: ReactNode | null;
  listWidth: number;
  /** Says what to do while nothing is chosen. */
  placeholder: string;
}

/**
 * A list and what is chosen in it, side by side where there is room; else the list alone. Nothing stands around them that
 * would come and go: turning the device builds neither anew, and keeps what is typed there.
 */
export function TwoPaneLayout({ isWide, list, detail, listWidth, placeholder }: TwoPaneLayoutProps) {
  return (
    <>
      {list(isWide ? { float: 'left', width: listWidth } : undefined)}
      {(isWide || detail) && (
        <SightContext value={isWide}>
          <Box sx={isWide ? besideTheList : outOfSight}>{detail ?? <CenteredNotice>{placeholder}</CenteredNotice>}</Box>
        </SightContext>
      )}
    </>
  );
}

const besideTheList = { height: '100%', overflowY: 'auto', borderLeft: 1, borderColor: 'divider' };

/** Without `display: none`, after which long lists would have lost their place. */
const outOfSight = { position: 'absolute', inset: 0, visibility: 'hidden' };

/** Stands where there is nothing else to show, in the middle of the room that is left. */
export function CenteredNotice({ children }: { children: ReactNode }) {
  return (
    <Stack sx={{ flexGrow: 1, height: '100%', justifyContent: 'center', p: 3, textAlign: 'center' }}>
      <Typography color="textSecondary">{children}</Typography>
    </Stack>
  );
}

/** A column that fills the height it gets, and scrolls only where that is less than it needs. */
export function MinHeightScroll({ minHeight, children }: { minHeight: number; children: ReactNode }) {
  return (
    <Box sx={{ height: '100%', overflowY: 'auto' }}>
      <Stack sx={{ height: '100%', minHeight }}>{children}</Stack>
    </Box>
  );
}

export function SectionHeader({ title, trailing }: { title: string; trailing?: ReactNode }) {
  return (
    <Stack
      direction="row"
      useFlexGap
      sx={{ alignItems: 'center', justifyContent: 'space-between', flexWrap: 'wrap', mt: 2, mb: 1, gap: 1 }}
    >
      <Typography component="h2" sx={{ fontWeight: 600 }}>
        {title}
      </Typography>
      {trailing}
    </Stack>
  );
}

interface AmountRowProps {
  label: string;
  value: ReactNode;
  strong?: boolean;
  color?: string;
  /** The stable key of the value. */
  id?: string;
}

/** Where both don't fit side by side, the value stands below its label. */
export function AmountRow({ label, value, strong = false, color, id }: AmountRowProps) {
  return (
    <Stack direction="row" sx={{ flexWrap: 'wrap', columnGap: 2, py: 0.5 }}>
      <Typography sx={{ flexGrow: 1, fontWeight: strong ? 700 : 400 }}>{label}</Typography>
      <Typography
        data-testid={id}
        sx={{
          ml: 'auto',
          maxWidth: 'min(100%, max(60%, 12rem))',
          textAlign: 'right',
          overflowWrap: 'anywhere',
          fontWeight: strong ? 700 : 600,
          color,
        }}
      >
        {value}
      </Typography>
    </Stack>
  );
}

/** However large the letters are set, an amount stays on its line. */
export const largeAmountSize = 'min(2.25rem, 11cqw)';

interface LargeAmountRowProps {
  label: string;
  value: string;
  /** The stable key of the amount. */
  id?: string;
  /** Another amount is to be read first now. This one is smaller then, and leaves everything where it is. */
  steppedBack?: boolean;
}

/** Money that changes hands now: it is read at arm's length, while somebody counts it out. */
export const LargeAmountRow = ({ label, value, id, steppedBack = false }: LargeAmountRowProps) => (
  <Stack direction="row" sx={{ flexWrap: 'wrap', alignItems: 'baseline', columnGap: 2 }}>
    <Typography sx={{ flexGrow: 1, fontWeight: 700 }}>{label}</Typography>
    <Typography
      data-testid={id}
      sx={{
        ml: 'auto',
        fontSize: largeAmountSize,
        fontWeight: 700,
        lineHeight: 1.2,
        // From the end of its base line.
        transformOrigin: '100% 79%',
        ...(steppedBack && { transform: 'scale(0.6)', [largeLetters]: { transform: 'scale(0.75)' } }),
      }}
    >
      {value}
    </Typography>
  </Stack>
);

/** Cuts a text with an ellipsis after some lines. */
export const clampLines = (lines: number) => ({
  display: '-webkit-box',
  WebkitLineClamp: lines,
  WebkitBoxOrient: 'vertical',
  overflow: 'hidden',
});

const watchSize = (changed: () => void) => {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
};

/** The size of the whole window, for layouts that differ on a phone held sideways. */
export function useWindowSize(): { width: number; height: number } {
  const width = useSyncExternalStore(watchSize, () => window.innerWidth);
  const height = useSyncExternalStore(watchSize, () => window.innerHeight);
  return { width, height };
}
