import Box from '@mui/material/Box';
import Divider from '@mui/material/Divider';
import Stack from '@mui/material/Stack';
import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import Typography from '@mui/material/Typography';
import { useWideLayout } from 'kovani_mobile_ui';
import { type ReactNode, useState } from 'react';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { RefreshableScroll } from '../../screen_pieces/refreshable-scroll.tsx';
import type { BoardCard } from '../workshop-board.ts';

export interface BoardColumn {
  key: string;
  title: string;
  cards: readonly BoardCard[];
  /** What there is to say below the cards, or in their place. */
  note?: ReactNode;
}

interface BoardColumnsProps {
  /** With what the stable keys begin. */
  id: 'board' | 'bay';
  columns: readonly BoardColumn[];
  /** About how high a card is, in pixels. */
  cardHeight: number;
  /** The column that a phone shows at first, by its key. */
  opened?: string | undefined;
  children: (card: BoardCard) => ReactNode;
}

/** Side by side on a tablet; on a phone one after the other, behind tabs. */
export function BoardColumns(props: BoardColumnsProps) {
  return useWideLayout() ? <ColumnsSideBySide {...props} /> : <ColumnTabs {...props} />;
}

const headOf = ({ title, cards }: BoardColumn): string => `${title} (${cards.length})`;

const ColumnsSideBySide = ({ id, columns, cardHeight, children }: BoardColumnsProps) => (
  <Stack
    direction="row"
    divider={<Divider orientation="vertical" flexItem />}
    sx={{ height: '100%', overflowX: 'auto' }}
  >
    {columns.map((column) => (
      // Many lifts are more than a screen has room for.
      <Stack key={column.key} component="section" sx={{ flex: '1 0 0', minWidth: 160 }}>
        <Typography
          component="h2"
          sx={{ px: 2, py: 1.25, fontSize: '1.25rem', fontWeight: 700, bgcolor: 'action.selected' }}
        >
          {headOf(column)}
        </Typography>
        <CardList id={`${id}-${column.key}`} cards={column.cards} note={column.note} cardHeight={cardHeight}>
          {children}
        </CardList>
      </Stack>
    ))}
  </Stack>
);

function ColumnTabs({ id, columns, cardHeight, opened, children }: BoardColumnsProps) {
  const [chosen, setChosen] = useState(opened);
  const shown = columns.find(({ key }) => key === chosen) ?? columns[0];
  if (!shown) return null;
  return (
    <Stack sx={{ height: '100%' }}>
      <Tabs variant="scrollable" value={shown.key} onChange={(_, key: string) => setChosen(key)} sx={{ flexShrink: 0 }}>
        {columns.map((column) => (
          <Tab key={column.key} value={column.key} label={headOf(column)} data-testid={`${id}-tab-${column.key}`} />
        ))}
      </Tabs>
      <CardList key={shown.key} id={`${id}-${shown.key}`} cards={shown.cards} note={shown.note} cardHeight={cardHeight}>
        {children}
      </CardList>
    </Stack>
  );
}

interface CardListProps
  extends Pick<BoardColumn, 'cards' | 'note'>,
    Pick<BoardColumnsProps, 'cardHeight' | 'children'> {
  id: string;
}

const CardList = ({ id, cards, note, cardHeight, children }: CardListProps) => (
  <Box data-testid={id} sx={{ flexGrow: 1, minHeight: 0 }}>
    <RefreshableScroll>
      <LongList cards rows={cards} idOf={(card) => card.id} rowHeight={cardHeight} empty={note ?? 'Kosong'}>
        {(card) => <Box sx={{ px: 1, pt: 1 }}>{children(card)}</Box>}
      </LongList>
      {cards.length > 0 && note && (
        <Typography color="textSecondary" sx={{ p: 3, textAlign: 'center' }}>
          {note}
        </Typography>
      )}
    </RefreshableScroll>
  </Box>
);
