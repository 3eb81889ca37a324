import Add from '@mui/icons-material/Add';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Fab from '@mui/material/Fab';
import Stack from '@mui/material/Stack';
import { Screen, TwoPaneLayout, useWideLayout, useWindowSize, veryLow } from 'kovani_mobile_ui';
import type { CSSProperties, ReactNode } from 'react';
import { pageWideLists } from './list-row.tsx';
import { RefreshableScroll } from './refreshable-scroll.tsx';
import { SearchField, type SearchFieldProps } from './search-field.tsx';
import type { Detail } from './use-detail.tsx';

interface ListScreenProps {
  title: string;
  /** What the list grows by; left out for those who may not add anything. */
  add?: AddButtonProps | false;
  /** Other buttons of the title bar. */
  actions?: ReactNode;
  /** Stays in sight below the list, such as what it comes to. */
  footer?: ReactNode;
  /** Opens what a row stands for, beside the list where there is room. */
  detail?: Detail;
  /** What pulling the list down does besides reading it anew. */
  onRefresh?: () => Promise<unknown>;
  /** How wide the list is beside it. */
  listWidth?: number;
  /** From top to bottom, such as `ListSearch`, `ListHead` and `LongList`. */
  children: ReactNode;
}

interface AddButtonProps {
  label: string;
  id?: string;
  onClick: () => void;
}

/** Everything there is of one kind: searched, filtered and added up, with the detail of each on a tap. */
export function ListScreen(props: ListScreenProps) {
  const { title, add, actions, footer, detail, onRefresh, listWidth = 420, children } = props;
  const isWide = useWideLayout();
  const { height } = useWindowSize();
  // On a low screen a floating button would cover half of the rows.
  const isFloating = !isWide && height >= 500;
  const list = (place?: CSSProperties) => (
    <RefreshableScroll onRefresh={onRefresh} style={place}>
      <Stack sx={{ minHeight: '100%', maxWidth: 840, mx: 'auto', pb: add && isFloating ? 11 : 3, ...pageWideLists }}>
        {children}
      </Stack>
    </RefreshableScroll>
  );
  return (
    <Screen
      title={title}
      fixed
      actions={
        <>
          {add && !isFloating && <AddButton {...add} />}
          {actions}
        </>
      }
      footer={footer}
      floating={add && isFloating && <FloatingAddButton {...add} />}
    >
      {detail ? <TwoPaneLayout isWide={isWide} list={list} listWidth={listWidth} {...detail.pane} /> : list()}
    </Screen>
  );
}

const AddButton = ({ label, id, onClick }: AddButtonProps) => (
  <Button startIcon={<Add />} data-testid={id} onClick={onClick} sx={{ flexShrink: 0 }}>
    {label}
  </Button>
);

const FloatingAddButton = ({ label, id, onClick }: AddButtonProps) => (
  // However large the letters are, it takes one line: it lies over the list.
  <Fab
    variant="extended"
    color="primary"
    data-testid={id}
    onClick={onClick}
    sx={{ fontSize: 'min(1rem, 22px)', whiteSpace: 'nowrap' }}
  >
    <Add sx={{ mr: 1 }} />
    {label}
  </Fab>
);

/** Stays in sight while everything else scrolls: nobody has to go back up for another search. */
export const ListSearch = (props: SearchFieldProps) => (
  <Box
    sx={{
      position: 'sticky',
      top: 0,
      zIndex: 1,
      px: 2,
      pt: 2,
      pb: 1,
      bgcolor: 'background.default',
      // There it would cover the rows.
      [veryLow]: { position: 'static' },
    }}
  >
    <SearchField {...props} />
  </Box>
);

/** Filters, sums and whatever else stands above the rows. */
export const ListHead = ({ children }: { children: ReactNode }) => (
  <Stack sx={{ px: 2, py: 1, gap: 1.5, '&:first-of-type': { pt: 2 } }}>{children}</Stack>
);
