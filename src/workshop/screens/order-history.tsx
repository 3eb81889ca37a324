import Chat from '@mui/icons-material/ChatOutlined';
import Dot from '@mui/icons-material/Circle';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { SectionHeader } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { orderStatusOnScreen } from '../../core/order-statuses.ts';
import type { ServiceOrderView } from '../order-view.ts';

/** Who has done what, the newest first. */
export const OrderHistory = ({ order }: { order: ServiceOrderView }) => (
  <section>
    <SectionHeader title="Riwayat" />
    <List dense disablePadding>
      {order.events.map(({ id, at, note, status, channel, userName }) => (
        <ListItem key={id}>
          <ListItemIcon>
            {channel === 'WHATSAPP' ? <Chat fontSize="small" /> : <Dot sx={{ fontSize: 8 }} />}
          </ListItemIcon>
          <ListItemText
            primary={note ?? (status && orderStatusOnScreen(status))}
            secondary={`${formatDayMonthTime(at)} · ${userName ?? '-'}`}
            sx={{ overflowWrap: 'anywhere' }}
          />
        </ListItem>
      ))}
    </List>
  </section>
);
