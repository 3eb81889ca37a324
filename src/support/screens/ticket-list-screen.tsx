/*
 * Lists the reports known to the device and opens one of them as a detail. Rows come from
 * loadSupportTickets, while refreshSupport is run on opening, by the button and by the list's own
 * refresh gesture. A row is known by its clientId throughout, since a waiting report has no number
 * yet. Starting a new report goes through useReport, which shows the form and then the ticket.
 */
import Ticket from '@mui/icons-material/ConfirmationNumberOutlined';
import Refresh from '@mui/icons-material/Refresh';
import Waiting from '@mui/icons-material/ScheduleOutlined';
import IconButton from '@mui/material/IconButton';
import { CenteredNotice } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent } from 'react';
import { fullDateTime } from '../../core/dates.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { categoryLabel, type SupportTicket, supportStatusLabels } from '../ticket.ts';
import type { TicketRow } from '../tickets.ts';
import { TicketScreen, useReport } from './ticket-screen.tsx';

/** What was reported from this device, and what became of it. */
export function TicketListScreen() {
  const report = useReport();
  const tickets = useRead(call.support.loadSupportTickets);
  const refresh = useAction(call.support.refreshSupport);
  // Opened with a clientId, which TicketScreen takes as its id; openId is compared with the same
  // value to mark the selected row, so the mark stays when a number arrives.
  const detail = useDetail(TicketScreen, 'Pilih laporan untuk membaca balasannya');
  const refreshNow = useEffectEvent(() => void refresh.run());
  // Runs on mounting and not after each render. The effect event reaches the current refresh
  // without making it a dependency, which could start the request again and again.
  useEffect(() => refreshNow(), []);
  return (
    <ListScreen
      title="Laporan saya"
      detail={detail}
      onRefresh={refresh.run}
      add={{
        label: 'Lapor kendala',
        id: 'support-new',
        // Tells the form where the user came from; the help screen and a closed ticket pass other
        // values.
        onClick: () => void report({ lastScreen: 'support_list' }),
      }}
      actions={
        <IconButton aria-label="Muat ulang" disabled={refresh.busy} onClick={() => refresh.run()}>
          <Refresh />
        </IconButton>
      }
    >
      <RowList>
        {tickets?.map((ticket) => (
          <SupportRow
            key={ticket.clientId}
            ticket={ticket}
            selected={ticket.clientId === detail.openId}
            onClick={() => detail.open(ticket.clientId)}
          />
        ))}
      </RowList>
      {tickets?.length === 0 && (
        <div data-testid="support-empty" style={{ flexGrow: 1 }}>
          <CenteredNotice>Belum ada laporan.</CenteredNotice>
        </div>
      )}
    </ListScreen>
  );
}

interface SupportRowProps {
  ticket: TicketRow;
  selected: boolean;
  onClick: () => void;
}

function SupportRow({ ticket, selected, onClick }: SupportRowProps) {
  // A null number means that the report still waits: icon, title and test id then fall back to the
  // clock, a waiting text and the clientId.
  const { number, clientId, unread, sendError } = ticket;
  return (
    <ListRow
      data-testid={`support-row-${number ?? clientId}`}
      icon={number ? <Ticket /> : <Waiting />}
      title={number ?? 'Menunggu dikirim'}
      details={ticketDetails(ticket)}
      alert={sendError && notSent}
      state={
        unread > 0 && (
          <StatusLabel tone="info" bold id={`support-unread-${number}`}>
            Baru
          </StatusLabel>
        )
      }
      selected={selected}
      onClick={onClick}
    />
  );
}

/**
 * Used both for the row's alert and in its details, so the two can't drift apart.
 */
const notSent = 'Gagal dikirim';

/**
 * Parts that are null, false or empty drop out before joining, so no separator is left hanging:
 * without a reply or an error, just category and status remain, with one dot between them. A
 * status without a label is shown as it came.
 */
const ticketDetails = ({ category, status, lastReplyAt, sendError }: SupportTicket): string =>
  [
    categoryLabel(category),
    supportStatusLabels[status] ?? status,
    lastReplyAt && `dibalas ${fullDateTime(lastReplyAt)}`,
    sendError && notSent,
  ]
    .filter(Boolean)
    .join(' · ');
