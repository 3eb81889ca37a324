/*
 * Shows one report as a conversation, and holds the path that leads from the report form to it.
 * The ticket is read by id, and what it contains decides the rest: a refusal can be discarded, an
 * open ticket gets a reply form, and one that is done can be reopened or followed by a new report.
 * Answers are marked as seen while the screen is in sight. Changes go through call.support, and
 * this screen shows what useRead gives it.
 */
import Chat from '@mui/icons-material/ChatOutlined';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { CenteredNotice, MaxWidthContainer, Screen, useClose, useIsInSight, useNavigator } from 'kovani_mobile_ui';
import { useCallback, useEffect, useEffectEvent } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { ChipRow } from '../../screen_pieces/filters.tsx';
import { StatusChip } from '../../screen_pieces/status-labels.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { mostLetters } from '../report-limits.ts';
import { categoryLabel, type SupportTicket, supportStatusLabels, teamMessageCount } from '../ticket.ts';
import { MessageBubble } from './message-bubble.tsx';
import { ReportScreen, type ReportScreenProps } from './report-screen.tsx';
import { supportWhatsAppNumber, useSupportChat } from './support-chat.ts';

/** Opens the form, and then what it has become. */
export function useReport(): (about: ReportScreenProps) => Promise<void> {
  const { push } = useNavigator();
  // Keeps the same function while push stays the same, so callers may use it as a dependency.
  return useCallback(
    async (about) => {
      // Resolves when the form closes: with the id of the stored report, or with undefined when
      // the user left without one, and then no ticket is opened.
      const id = await push<string>(<ReportScreen {...about} />);
      // Not awaited, so the returned promise ends once the ticket is opened, not when the user
      // leaves it.
      if (id !== undefined) void push(<TicketScreen id={id} />);
    },
    [push],
  );
}

interface TicketScreenProps {
  /** Its number, or what the device has called it. */
  id: string;
  /** The device may not have heard yet of the answer that the user has come for. */
  openedFromPush?: boolean;
}

/** One report with all that was said about it. */
export function TicketScreen({ id, openedFromPush = false }: TicketScreenProps) {
  const ticket = useRead(call.support.loadSupportTicket, id);
  const refresh = useAction(call.support.refreshPushedTicket);
  // A ticket opened from within the app skips this request and shows what the device already has.
  const refreshNow = useEffectEvent(() => void (openedFromPush && refresh.run(id)));
  useEffect(() => refreshNow(), []);
  const openChat = useSupportChat();
  const isInSight = useIsInSight();
  // Zero while the ticket is missing or the screen is covered, so nothing is marked that the user
  // can't see. The count is a dependency of the effect below: going from 0 to 2 marks the ticket,
  // and a third answer arriving later marks it again.
  const answers = ticket && isInSight ? teamMessageCount(ticket) : 0;
  useEffect(() => {
    // The list still shows "Baru" when this fails, and that is all.
    if (answers > 0) call.support.markTicketSeen(id).catch(() => undefined);
  }, [id, answers]);

  // Undefined means not read yet, null means that there is no such ticket. Both returns have to
  // stay below the hooks, because React needs the same hooks in the same order on each render.
  if (ticket === undefined) return <Screen title="Lapor kendala" />;
  // After a push the ticket may be on its way, so a running refresh shows a spinner, and the
  // notice comes when it ends without one.
  if (ticket === null) {
    return (
      <Screen title="Lapor kendala">
        <CenteredNotice>{refresh.busy ? <CircularProgress /> : 'Belum ada laporan.'}</CenteredNotice>
      </Screen>
    );
  }
  // Without a number the server has no ticket to answer, so neither the reply form nor the closed
  // state appears. The chat button stays, and a null number makes its message a general one.
  const { number, category, status, messages, sendError } = ticket;
  return (
    <Screen title={number ?? 'Menunggu dikirim'}>
      <MaxWidthContainer>
        <Stack sx={{ gap: 2 }}>
          <Stack direction="row" sx={{ gap: 1, alignItems: 'center', justifyContent: 'space-between' }}>
            <Typography>{categoryLabel(category)}</Typography>
            <StatusChip status={status} labels={supportStatusLabels} id="support-status" />
          </Stack>
          {sendError !== null && <RefusedReport ticket={ticket} reason={sendError} />}
          {messages.map((message, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: messages only follow one another
            <MessageBubble key={index} message={message} />
          ))}
          {number !== null && (status === 'DONE' ? <ClosedTicket ticket={ticket} /> : <ReplyForm id={id} />)}
          {supportWhatsAppNumber && (
            <Button startIcon={<Chat />} data-testid="support-wa" onClick={() => openChat(number)}>
              Chat WhatsApp tim Kovani
            </Button>
          )}
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

function RefusedReport({ ticket, reason }: { ticket: SupportTicket; reason: string }) {
  const close = useClose();
  const discard = useAction(call.support.discardQueuedReport);
  return (
    <Alert
      severity="error"
      action={
        <Button
          color="inherit"
          data-testid="support-discard"
          disabled={discard.busy}
          onClick={async () => {
            // The clientId is used because a refused report may have no number. The screen stays,
            // with the button disabled, until the removal has run.
            await discard.run(ticket.clientId);
            close();
          }}
        >
          Hapus laporan ini
        </Button>
      }
    >
      Laporan ini tidak bisa dikirim: {reason}
    </Alert>
  );
}

/**
 * The id is passed on as the screen got it, so it may be a number or a clientId.
 */
function ReplyForm({ id }: { id: string }) {
  const form = useForm({ text: '' }, async ({ text }) => {
    await call.support.sendReply(id, text);
    // Reached only when sendReply has succeeded; a failed one throws past it, and the typed text
    // isn't dropped.
    form.forget(['text']);
  });
  const closing = useAction(call.support.ticketAction);
  // Either action locks both buttons, so a reply and the closing of the same ticket can't be
  // started together.
  const busy = form.busy || closing.busy;
  return (
    <Stack ref={form.ref} sx={{ gap: 1 }}>
      <TextField
        label="Tulis balasan"
        multiline
        minRows={2}
        maxRows={6}
        slotProps={{ htmlInput: { 'data-testid': 'support-reply', maxLength: mostLetters } }}
        {...form.field('text')}
      />
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, justifyContent: 'flex-end' }}>
        <Button disabled={busy} data-testid="support-close" onClick={() => closing.run(id, 'close')}>
          Masalah sudah beres
        </Button>
        <Button variant="contained" disabled={busy} data-testid="support-reply-send" onClick={() => form.submit()}>
          Balas
        </Button>
      </Stack>
    </Stack>
  );
}

/**
 * The ticket itself says whether it may be reopened; if not, a new report is the way on.
 */
function ClosedTicket({ ticket: { clientId, canReopen } }: { ticket: SupportTicket }) {
  const report = useReport();
  const close = useClose();
  const reopening = useAction(call.support.ticketAction);
  return (
    <>
      <Typography>Masalah ditandai beres.</Typography>
      <ChipRow>
        {canReopen ? (
          <Button
            variant="outlined"
            disabled={reopening.busy}
            data-testid="support-reopen"
            onClick={() => reopening.run(clientId, 'reopen')}
          >
            Belum beres? Buka lagi
          </Button>
        ) : (
          <Button
            variant="outlined"
            data-testid="support-new-ticket"
            onClick={() => {
              // Closing comes first, so that the form takes the place of the finished ticket
              // instead of lying on top of it.
              close();
              void report({ lastScreen: 'support_ticket' });
            }}
          >
            Buat laporan baru
          </Button>
        )}
      </ChipRow>
    </>
  );
}
