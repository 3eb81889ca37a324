/*
 * Draws one message of a ticket's thread, the team's on the left and the user's own on the right,
 * with the state of its pictures and of the message itself.
 */
import Paper from '@mui/material/Paper';
import Typography from '@mui/material/Typography';
import { fullDateTime } from '../../core/dates.ts';
import { isFromTeam, type TicketMessage } from '../ticket.ts';

export function MessageBubble({ message }: { message: TicketMessage }) {
  const isTeam = isFromTeam(message);
  const { text, attachments } = message;
  return (
    <Paper variant="outlined" sx={{ alignSelf: isTeam ? 'flex-start' : 'flex-end', maxWidth: '86%', px: 2, py: 1 }}>
      <Typography variant="body2" sx={{ fontWeight: 700 }}>
        {isTeam ? 'Tim Kovani' : 'Anda'}
      </Typography>
      <Typography sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere', userSelect: 'text' }}>{text}</Typography>
      {attachments.length > 0 && <Typography variant="body2">{picturesText(attachments)}</Typography>}
      <Typography variant="caption" color={message.sendError ? 'error' : 'textSecondary'}>
        {stateText(message)}
      </Typography>
    </Paper>
  );
}

function picturesText(attachments: TicketMessage['attachments']): string {
  const count = `${attachments.length} gambar`;
  // One removed picture is enough to label the whole group as removed, and this goes before the
  // question of uploading.
  if (attachments.some(({ removed }) => removed)) return `${count} (sudah dihapus)`;
  // With two of three pictures uploaded it says "3 gambar menunggu dikirim", for the count is that
  // of all pictures.
  return attachments.every(({ uploaded }) => uploaded) ? `${count} terkirim` : `${count} menunggu dikirim`;
}

function stateText({ at, pending, sendError }: TicketMessage): string {
  // An error outranks `pending`, so a refused message doesn't look as if it were still on its way.
  if (sendError) return `Gagal dikirim: ${sendError}`;
  return pending ? 'Menunggu dikirim' : at === null ? '' : fullDateTime(at);
}
