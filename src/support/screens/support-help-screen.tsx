/*
 * Offers the ways to reach the team: a new report, the list of earlier ones and, when the build
 * has a number for it, a WhatsApp chat. The ticket list is read here just for the line of text
 * under its row; the list screen reads it again for itself. Each row gets its action from this
 * screen, so the row component knows nothing of navigation.
 */
import Chat from '@mui/icons-material/ChatOutlined';
import ChevronRight from '@mui/icons-material/ChevronRight';
import Tickets from '@mui/icons-material/ConfirmationNumberOutlined';
import Report from '@mui/icons-material/ReportProblemOutlined';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import type { ComponentType } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { TicketRow } from '../tickets.ts';
import { supportWhatsAppNumber, useSupportChat } from './support-chat.ts';
import { SupportHoursNote } from './support-hours-note.tsx';
import { TicketListScreen } from './ticket-list-screen.tsx';
import { useReport } from './ticket-screen.tsx';

/** The user's door to the maker's team. */
export function SupportHelpScreen() {
  const { push } = useNavigator();
  const report = useReport();
  const openChat = useSupportChat();
  // Undefined until there is something to show; the row then has its title without a second line,
  // and can be tapped all the same.
  const tickets = useRead(call.support.loadSupportTickets);
  return (
    <Screen title="Bantuan">
      <MaxWidthContainer>
        <RowList sx={{ mb: 2 }}>
          <HelpRow
            id="support-help-report"
            icon={Report}
            title="Lapor kendala"
            text="Ceritakan apa yang terjadi. Tim Kovani akan membalas di sini."
            onClick={() => report({ lastScreen: 'help' })}
          />
          <HelpRow
            id="support-help-list"
            icon={Tickets}
            title="Laporan saya"
            text={tickets && ticketsText(tickets)}
            onClick={() => push(<TicketListScreen />)}
          />
          {supportWhatsAppNumber && (
            <HelpRow
              id="support-help-wa"
              icon={Chat}
              title="Chat WhatsApp tim Kovani"
              text={supportWhatsAppNumber}
              onClick={() => openChat(null)}
            />
          )}
        </RowList>
        <SupportHoursNote />
      </MaxWidthContainer>
    </Screen>
  );
}

function ticketsText(tickets: readonly TicketRow[]): string {
  // Counts tickets with something unread, not messages: unread values of 2, 0 and 1 give 2.
  const answered = tickets.filter(({ unread }) => unread > 0).length;
  // Has to come before the last line, which would turn an empty list into "0 laporan".
  if (tickets.length === 0) return 'Belum ada laporan.';
  return answered > 0 ? `${answered} balasan baru dari tim` : `${tickets.length} laporan`;
}

interface HelpRowProps {
  id: string;
  icon: ComponentType;
  title: string;
  /**
   * Required but may be undefined, so a caller can't forget it and can still pass a value that
   * isn't loaded yet.
   */
  text: string | undefined;
  onClick: () => void;
}

/**
 * The icon is renamed because JSX takes a tag in lower case for an HTML element.
 */
const HelpRow = ({ id, icon: Icon, title, text, onClick }: HelpRowProps) => (
  <ListItemButton data-testid={id} onClick={onClick}>
    <ListItemIcon>
      <Icon />
    </ListItemIcon>
    <ListItemText primary={title} secondary={text} />
    <ChevronRight />
  </ListItemButton>
);
