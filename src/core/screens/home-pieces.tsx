/*
 * Builds the home menu: a page with a branded title bar, cards for notices, and titled grids of
 * tiles. The layout puts the bar above a scrolling area that holds whatever the caller passes as
 * children. Tiles and notices are plain data with an `open` function, so this code decides how
 * they look and the caller where they lead. A tile's category picks its colours, and the width of
 * the card picks the number of columns.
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
import { darken } from '@mui/material/styles';
import Typography from '@mui/material/Typography';
import { clampLines, MaxWidthContainer } from 'kovani_mobile_ui';
import type { ComponentType, ReactNode } from 'react';
import { appIdentity } from '../identity.ts';
import { RefreshableScroll } from './refreshable-scroll.tsx';

/**
 * Chooses a tile's colours. A new category doesn't compile until `tileColors` has an entry for it.
 */
export type HomeTileCategory = 'operational' | 'money' | 'catalog' | 'purchasing' | 'settings';

export interface HomeTile {
  /** Also its stable key. */
  id: string;
  label: string;
  /**
   * The component itself, not an element. It is renamed to `Icon` where it is drawn, because JSX
   * takes a lower-case tag for an HTML element.
   */
  icon: ComponentType;
  category: HomeTileCategory;
  /** How much waits behind it; 0 isn't shown. */
  count?: number;
  open: () => void;
}

/** Background and icon, for light and for dark surroundings. */
const tileColors: Record<HomeTileCategory, { light: [string, string]; dark: [string, string] }> = {
  operational: { light: ['#fde3e1', '#b91c1c'], dark: ['#4f2321', '#f3a6a2'] },
  money: { light: ['#dcf2e3', '#166534'], dark: ['#1d3f2b', '#8fd6a8'] },
  catalog: { light: ['#e0e9fb', '#1e4fa8'], dark: ['#22345a', '#a4c0f5'] },
  purchasing: { light: ['#fdebd3', '#9a4a06'], dark: ['#4b3114', '#f1bd82'] },
  settings: { light: ['#e9e7ea', '#4a4650'], dark: ['#3a373e', '#cbc6d1'] },
};

/** The home menu's own title bar, in the colour of the brand. */
function HomeAppBar({ title, subtitle, actions }: { title: string; subtitle: string; actions: ReactNode }) {
  // Must be written in a form that MUI's `darken` can parse, such as a hex colour; it throws on a
  // colour name. The bar runs from this colour to one 24% darker.
  const brand = appIdentity.seedColor;
  // `minWidth: 0` lets the text box shrink below its content, so a long title is cut off with an
  // ellipsis instead of pushing the actions off the bar.
  return (
    <Stack
      component="header"
      direction="row"
      sx={{
        alignItems: 'center',
        px: 2,
        py: 1.25,
        color: '#fffafa',
        background: `linear-gradient(135deg, ${brand}, ${darken(brand, 0.24)})`,
      }}
    >
      <Box sx={{ flexGrow: 1, minWidth: 0 }}>
        <Typography component="h1" noWrap sx={{ fontSize: '1.375rem', fontWeight: 700, lineHeight: 1.3 }}>
          {title}
        </Typography>
        <Typography sx={{ ...clampLines(2), mt: 0.25, fontSize: '0.875rem', lineHeight: 1.35, opacity: 0.9 }}>
          {subtitle}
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
  /** From top to bottom: figures, the main button, counters, notices, groups of tiles. */
  children: ReactNode;
}

export function HomeMenuLayout({ title, subtitle, actions, children }: HomeMenuLayoutProps) {
  // The page is exactly as high as the visible window, and `dvh` follows the browser's bars as
  // they come and go. The title bar stands outside the scrolling area and so stays in place.
  return (
    <Stack sx={{ height: '100dvh', bgcolor: 'background.default' }}>
      <HomeAppBar title={title} subtitle={subtitle} actions={actions} />
      <RefreshableScroll>
        <main>
          <MaxWidthContainer maxWidth={900}>
            <Stack sx={{ gap: 2 }}>{children}</Stack>
          </MaxWidthContainer>
        </main>
      </RefreshableScroll>
    </Stack>
  );
}

interface NoticeCardProps {
  id: string;
  title: string;
  text: string;
  icon: ComponentType;
  open: () => void;
}

/** Something that waits for somebody to act. */
export function NoticeCard({ id, title, text, icon: Icon, open }: NoticeCardProps) {
  return (
    <Card elevation={1}>
      <ListItemButton data-testid={id} onClick={open}>
        <ListItemIcon sx={{ color: 'primary.main' }}>
          <Icon />
        </ListItemIcon>
        <ListItemText primary={title} secondary={text} slotProps={{ secondary: { sx: clampLines(4) } }} />
        <ChevronRight />
      </ListItemButton>
    </Card>
  );
}

/** A titled group of tiles; a group without any is not shown. */
export function HomeTileGroup({ title, tiles }: { title: string; tiles: readonly HomeTile[] }) {
  // Returns before the heading is drawn, so callers can pass a list filtered down to nothing.
  if (tiles.length === 0) return null;
  // The card is the container that the grid's queries measure; the grid can't be its own, since an
  // element never answers its own size queries. Where two conditions hold, the later one wins: a
  // card of 11rem matches both upper limits and gets 2 columns, one of 50rem gets 6. A card 400px
  // wide is 25rem at a root size of 16px and has 4 columns, but 12.5rem at 32px and has 3.
  // `minmax(0, 1fr)` keeps a long label from widening its column.
  return (
    <Box component="section">
      <Typography component="h2" sx={{ fontWeight: 700, mb: 1 }}>
        {title}
      </Typography>
      <Card elevation={1} sx={{ containerType: 'inline-size' }}>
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
  const { light, dark } = tileColors[category];
  // A count of 3 is read out as the label followed by (3); 0 or none leaves the label alone. Above
  // 999 the badge shows 999+, while the spoken label keeps the exact number. In the `sx` list
  // later entries win, so the dark colours must come after the light ones.
  return (
    <ButtonBase
      data-testid={id}
      // The badge keeps a hidden number when it has nothing to show.
      aria-label={count ? `${label} (${count})` : label}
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
      <Badge badgeContent={count} max={999} color="error">
        <Box
          sx={[
            {
              display: 'grid',
              placeItems: 'center',
              width: 48,
              height: 48,
              borderRadius: '14px',
              '& svg': { fontSize: 26 },
            },
            { bgcolor: light[0], color: light[1] },
            (theme) => theme.applyStyles('dark', { backgroundColor: dark[0], color: dark[1] }),
          ]}
        >
          <Icon />
        </Box>
      </Badge>
      <Typography sx={{ ...clampLines(2), fontSize: '0.8125rem', lineHeight: 1.15, textAlign: 'center' }}>
        {label}
      </Typography>
    </ButtonBase>
  );
}
