import Ticked from '@mui/icons-material/CheckBox';
import NotTicked from '@mui/icons-material/CheckBoxOutlineBlank';
import Box from '@mui/material/Box';
import List, { type ListProps } from '@mui/material/List';
import ListItemButton, { type ListItemButtonProps } from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { Children, isValidElement, type ReactNode } from 'react';

interface ListRowProps extends Omit<ListItemButtonProps, 'title'> {
  icon: ReactNode;
  /** Who or what it is about. */
  title: ReactNode;
  /** The rest, with " · " between its parts. */
  details: string;
  /** Which of the details is late or short: only that has its colour. */
  alert?: string | false | null;
  /** What it comes to: money or a quantity. */
  amount?: ReactNode;
  /** How it stands, in a word or two. */
  state?: ReactNode;
  /** An icon that says what a tap does. */
  trailing?: ReactNode;
}

/** A row of a long list that opens what it names. Its first line and its state can be read while walking by. */
export const ListRow = ({ icon, title, details, alert, amount, state, trailing, ...button }: ListRowProps) => (
  <ListItemButton divider {...button} sx={{ gap: 1, ...button.sx }}>
    <ListItemIcon sx={{ minWidth: 'min(2rem, 40px)' }}>{icon}</ListItemIcon>
    <Box sx={{ flexGrow: 1, minWidth: 0, py: 0.25, overflowWrap: 'anywhere' }}>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1, fontWeight: 600 }}>
        <Box sx={{ flex: '1 1 9rem', minWidth: 0 }}>
          {typeof title === 'string' ? withWholeQuantities(title) : title}
        </Box>
        {amount && <Box sx={{ ml: 'auto', whiteSpace: 'nowrap', fontWeight: 700 }}>{amount}</Box>}
      </Box>
      <Typography component="div" variant="body2" color="textSecondary">
        {state && <Box sx={{ float: 'right', ml: 1, textAlign: 'right', whiteSpace: 'pre-wrap' }}>{state}</Box>}
        <Parts text={details} alert={alert} />
      </Typography>
    </Box>
    {trailing}
  </ListItemButton>
);

/**
 * For what holds lists from edge to edge: the texts of rows begin and end where those above them do, and only the ground is
 * a little narrower than the screen.
 */
export const pageWideLists = { '& > .MuiList-root': { mx: 1, '& > li': { mx: -1, width: 'auto' } } };

/** Holds a few rows; many stand in a `LongList`. A screen reader tells how many there are. */
export const RowList = ({ children, ...list }: ListProps) => (
  <List disablePadding {...list}>
    {eachInItem(children)}
  </List>
);

/** Holds a few cards, each on its own ground. */
export const CardList = ({ gap, children }: { gap: number; children: ReactNode }) => (
  <Stack component="ul" sx={{ gap, m: 0, p: 0, listStyle: 'none' }}>
    {eachInItem(children)}
  </Stack>
);

const eachInItem = (children: ReactNode) =>
  Children.toArray(children).map((row) => isValidElement(row) && <li key={row.key}>{row}</li>);

/** Stands in a row that is a checkbox itself, where another one would be a second thing to reach. */
export const TickMark = ({ ticked }: { ticked: boolean }) => (ticked ? <Ticked color="secondary" /> : <NotTicked />);

/** Lines break between the parts of a text, and within one only where it is longer than a line: no number is torn. */
export const Parts = ({ text, alert }: { text: string } & Pick<ListRowProps, 'alert'>) =>
  text.split(' · ').map((part, index, parts) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place, as a Vespa may be called "Vespa · Vespa"
      key={index}
      // Without `sx`, which takes its time: a list has a hundred of these.
      style={{
        display: 'inline-block',
        whiteSpace: 'pre-wrap',
        color: part === alert ? 'var(--mui-palette-late-main)' : undefined,
      }}
    >
      {index < parts.length - 1 ? `${part}\u00a0· ` : part}
    </span>
  ));

/** Keeps "4 L" or "300 ml" on one line. */
export const withWholeQuantities = (name: string): string => name.replace(/(\d) (?=\p{L}{1,3}(?!\p{L}))/gu, '$1\u00a0');

/** Keeps the number of a document on one line, which could end after each hyphen. */
export const withWholeNumbers = (text: string): string => text.replace(/(?<=\w)-(?=\d)/g, '-\u2060');

interface TextAndAmountProps {
  amount: ReactNode;
  children: ReactNode;
}

/** With large letters on a narrow phone the amount stands below the text. */
export const TextAndAmount = ({ amount, children }: TextAndAmountProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', flexGrow: 1, minWidth: 0, columnGap: 1 }}>
    <Box sx={{ flex: '1 1 9rem', minWidth: 0, overflowWrap: 'anywhere' }}>{children}</Box>
    <Box sx={{ ml: 'auto', textAlign: 'right', whiteSpace: 'nowrap', fontWeight: 700, '& svg': { display: 'block' } }}>
      {amount}
    </Box>
  </Box>
);
