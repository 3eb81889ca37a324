import Chat from '@mui/icons-material/ChatOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { groupThousands } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { DueBadge } from '../../screen_pieces/status-labels.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ServiceReminder } from '../service-reminders.ts';

/** The vehicles that should come for service, and a way to tell their owners. */
export function ServiceDueScreen() {
  const list = useLongSearch({ includeAll: false });
  const found = useRead(call.workshop.dueServiceReminders, list.wanted);
  return (
    <ListScreen title="Jatuh tempo servis">
      <ListHead>
        <SwitchRow
          id="due-all"
          label="Tampilkan semua kendaraan yang punya jadwal"
          checked={list.wanted.includeAll}
          onChange={(includeAll) => list.change({ includeAll })}
        />
      </ListHead>
      <LongList
        cards
        rows={found?.reminders}
        idOf={({ vehicleId }) => vehicleId}
        search={list}
        empty="Belum ada kendaraan yang waktunya servis."
      >
        {(reminder) => <ReminderCard reminder={reminder} />}
      </LongList>
    </ListScreen>
  );
}

function ReminderCard({ reminder }: { reminder: ServiceReminder }) {
  const { plate, status, vehicleText, ownerName, ownerPhone, due, advice, isSent, isRefused } = reminder;
  const send = useSendReminder(reminder.vehicleId);
  return (
    <Box sx={{ px: 2, pb: 1 }}>
      <Card data-testid={`due-${plate}`} sx={{ p: 1.5 }}>
        <Stack direction="row" sx={{ justifyContent: 'space-between', alignItems: 'center', gap: 1 }}>
          <Typography sx={{ fontWeight: 700 }}>{plate}</Typography>
          <DueBadge due={status} />
        </Stack>
        {vehicleText && <Typography>{vehicleText}</Typography>}
        <Typography>{ownerName ?? 'Pemilik belum dicatat'}</Typography>
        <Typography>Servis berikutnya: {due || '-'}</Typography>
        <EstimatedKm reminder={reminder} />
        {advice && <Typography>Saran: {advice}</Typography>}
        {isSent && (
          <Typography color={isRefused ? 'error' : 'success'} data-testid={`due-sent-${plate}`}>
            {isRefused ? 'Pengingat ditolak WhatsApp. Telepon saja' : 'Pengingat sudah dikirim untuk jadwal ini'}
          </Typography>
        )}
        <Button
          fullWidth
          variant="outlined"
          startIcon={<Chat />}
          disabled={!ownerPhone || send.busy}
          data-testid={`due-wa-${plate}`}
          onClick={() => send.run()}
          sx={{ mt: 1 }}
        >
          {ownerPhone ? 'Kirim pengingat lewat WA' : 'Tidak ada nomor HP'}
        </Button>
      </Card>
    </Box>
  );
}

function EstimatedKm({ reminder: { estimatedKm, kmPerDay } }: { reminder: ServiceReminder }) {
  if (estimatedKm === null) return null;
  return (
    <Typography>
      Perkiraan KM sekarang: {groupThousands(estimatedKm)} km
      {kmPerDay !== null && ` (± ${groupThousands(kmPerDay)} km/hari)`}
    </Typography>
  );
}

function useSendReminder(vehicleId: string) {
  const { showMessage } = useFeedback();
  const { openWhatsAppChat } = useLinks();
  return useAction(async () => {
    const toSend = await call.workshop.sendServiceReminder(vehicleId);
    if (toSend === null) return showMessage('Pengingat dikirim otomatis lewat WhatsApp');
    if (await openWhatsAppChat(toSend.phone, toSend.text)) await call.workshop.noteReminderSent(vehicleId);
  });
}
