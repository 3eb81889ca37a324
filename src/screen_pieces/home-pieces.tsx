/*
 * Draws the home menu: a title bar of its own above a scrolling area with two columns, one for how
 * the day goes and one for groups of tiles. The caller hands in texts, counts and `open`
 * callbacks; nothing here reads data or keeps state. Notice cards and `showNotices` are tied
 * together only through the DOM: a card that isn't quiet carries a `data-waits` attribute, and
 * `showNotices` looks for it inside the `main` element that `HomeMenuLayout` draws. Those two
 * selectors and the markup must therefore change together.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Badge from '@mui/material/Badge';
import Box from '@mui/material/Box';
import ButtonBase from '@mui/material/ButtonBase';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { clampLines, MaxWidthContainer } from 'kovani_mobile_ui';
import type { ComponentType, ReactNode } from 'react';
import { Parts } from './list-row.tsx';
import { RefreshableScroll } from './refreshable-scroll.tsx';

export type HomeTileCategory = 'operational' | 'money' | 'catalog' | 'purchasing' | 'settings';

export interface HomeTile {
  /** Also its stable key. */
  id: string;
  label: string;
  /**
   * The component itself, not an element: the tile draws it and sets its size through the `svg`
   * inside.
   */
  icon: ComponentType;
  category: HomeTileCategory;
  /** How much waits behind it; 0 isn't shown. */
  count?: number;
  /**
   * Handed to `onClick` as it is, so the click event arrives as an argument that must not matter.
   */
  open: () => void;
}

/**
 * Names of palette entries, to which `HomeTileButton` adds `.container` and `.onContainer`: a
 * colour used here needs both in the theme. The `Record` type makes a new category without a
 * colour a type error.
 */
const tileColors: Record<HomeTileCategory, string> = {
  operational: 'info',
  money: 'success',
  catalog: 'owed',
  purchasing: 'warning',
  settings: 'secondary',
};

/** The home menu's own title bar. */
function HomeAppBar({ title, subtitle, actions }: { title: string; subtitle: string; actions: ReactNode }) {
  // The text box may shrink below the width of its longest word through `minWidth: 0`; otherwise a
  // long title would push the actions out of the bar.
  return (
    <Stack component="header" direction="row" sx={{ alignItems: 'center', px: 2, pt: 1.25 }}>
      <Box sx={{ flexGrow: 1, minWidth: 0 }}>
        <Typography
          component="h1"
          sx={{
            ...clampLines(4),
            fontSize: 'min(1.375rem, 28px)',
            fontWeight: 700,
            lineHeight: 1.3,
            overflowWrap: 'anywhere',
          }}
        >
          <Parts text={title} />
        </Typography>
        <Typography
          sx={{ ...clampLines(4), mt: 0.25, fontSize: '0.875rem', lineHeight: 1.35, color: 'text.secondary' }}
        >
          <Parts text={subtitle} />
        </Typography>
      </Box>
      {actions}
    </Stack>
  );
}

interface HomeMenuLayoutProps {
  title: string;
  subtitle: string;
  actions: ReactNode;
  /** The `HomeColumns`, once they are known. */
  children: ReactNode;
}

export function HomeMenuLayout({ title, subtitle, actions, children }: HomeMenuLayoutProps) {
  // The bar stands outside `main`, so an alert among the actions is not counted by `showNotices`.
  return (
    <Stack sx={{ height: '100dvh', bgcolor: 'background.default' }}>
      <HomeAppBar title={title} subtitle={subtitle} actions={actions} />
      <RefreshableScroll>
        <main>
          <MaxWidthContainer maxWidth={1280}>{children}</MaxWidthContainer>
        </main>
      </RefreshableScroll>
    </Stack>
  );
}

interface HomeColumnsProps {
  /** How the day goes, from top to bottom: figures, the main button, counters, notices. */
  day: ReactNode;
  /** What there is to open. */
  tiles: ReactNode;
}

/** On a tablet both are in sight. Each keeps its side, whatever comes or goes on the other one. */
export const HomeColumns = ({ day, tiles }: HomeColumnsProps) => (
  <Box
    sx={{
      display: 'grid',
      gap: 2,
      maxWidth: 900,
      mx: 'auto',
      gridTemplateColumns: 'minmax(0, 1fr)',
      '@container window (min-width: 52.5rem)': { maxWidth: 'none', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))' },
    }}
  >
    <Stack sx={{ gap: 2 }}>{day}</Stack>
    <Stack sx={{ gap: 2 }}>{tiles}</Stack>
  </Box>
);

interface NoticeCardProps {
  id: string;
  title: string;
  text: string;
  icon: ComponentType;
  /** Nothing waits behind it. */
  isQuiet?: boolean;
  open: () => void;
}

/** Something that waits for somebody to act. */
export function NoticeCard({ id, title, text, icon: Icon, isQuiet = false, open }: NoticeCardProps) {
  // For a quiet card the attribute has to be undefined, which leaves it out. React would write
  // false as `data-waits="false"`, and the selector `[data-waits]` would still match.
  return (
    <Card data-waits={!isQuiet || undefined}>
      <ListItemButton data-testid={id} onClick={open}>
        <ListItemIcon sx={{ color: isQuiet ? undefined : 'warning.main' }}>
          <Icon />
        </ListItemIcon>
        <ListItemText primary={title} secondary={text} slotProps={{ secondary: { sx: clampLines(4) } }} />
        <ChevronRight />
      </ListItemButton>
    </Card>
  );
}

/** Brings what waits on the home menu into view, and gives how much that is. Warnings stand at the top anyway. */
export function showNotices(): number {
  const cards = document.querySelectorAll('main [data-waits]');
  const warnings = document.querySelectorAll('main [role="alert"]');
  // The first waiting card goes before any warning, and a warning is the target only where no card
  // waits. With neither there is nothing to scroll to, and the result is 0.
  (cards[0] ?? warnings[0])?.scrollIntoView({ block: 'center', behavior: 'smooth' });
  // Warnings count too: two waiting cards and one alert give 3.
  return cards.length + warnings.length;
}

/** A titled group of tiles; a group without any is not shown. */
export function HomeTileGroup({ title, tiles }: { title: string; tiles: readonly HomeTile[] }) {
  // Returns before the heading, so no title stands over an empty card. Further down, the order of
  // the container queries matters: a card 10rem wide matches both `max-width` rules and the later
  // one gives it 2 columns, as one of 50rem gets 6 instead of 5.
  if (tiles.length === 0) return null;
  return (
    <Box component="section">
      <Typography component="h2" sx={{ fontWeight: 700, mb: 1 }}>
        {title}
      </Typography>
      <Card sx={{ containerType: 'inline-size' }}>
        <Box
          sx={{
            display: 'grid',
            py: 1,
            gridTemplateColumns: 'repeat(var(--columns), minmax(0, 1fr))',
            '--columns': '4',
            // In rem: large letters need wide tiles.
            '@container (max-width: 16rem)': { '--columns': '3' },
            '@container (max-width: 12rem)': { '--columns': '2' },
            '@container (min-width: 30rem)': { '--columns': '5' },
            '@container (min-width: 45rem)': { '--columns': '6' },
          }}
        >
          {tiles.map((tile) => (
            <HomeTileButton key={tile.id} tile={tile} />
          ))}
        </Box>
      </Card>
    </Box>
  );
}

function HomeTileButton({ tile: { id, label, icon: Icon, category, count, open } }: { tile: HomeTile }) {
  const color = tileColors[category];
  const picture = (
    <Box
      sx={{
        display: 'grid',
        placeItems: 'center',
        width: 48,
        height: 48,
        borderRadius: '14px',
        bgcolor: `${color}.container`,
        color: `${color}.onContainer`,
        '& svg': { fontSize: 26 },
      }}
    >
      <Icon />
    </Box>
  );
  // A count of 0 and a missing one both take the branch without a badge. Above 999 the badge shows
  // "999+".
  return (
    <ButtonBase
      data-testid={id}
      onClick={open}
      sx={{
        display: 'flex',
        flexDirection: 'column',
        justifyContent: 'flex-start',
        gap: 0.75,
        py: 1,
        px: 0.25,
        borderRadius: 2,
      }}
    >
      {count ? (
        <Badge badgeContent={count} max={999} color="secondary">
          {picture}
        </Badge>
      ) : (
        picture
      )}
      <Typography sx={{ ...clampLines(3), fontSize: '0.8125rem', lineHeight: 1.15, textAlign: 'center' }}>
        {label}
      </Typography>
    </ButtonBase>
  );
}
