import Arrived from '@mui/icons-material/Inventory2Outlined';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { CenteredNotice, MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { parseQtyMilli } from '../../catalog/quantities.ts';
import { validationError } from '../../core/errors.ts';
import { formatQtyMilli, formatQtyWithUnit } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormFooter } from '../../screen_pieces/form-screen.tsx';
import { pageWideLists } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import type { TransferDetail, TransferLineView } from '../transfer-list.ts';
import { transferStatusLabel } from '../transfer-records.ts';
import { QuantityRow } from './quantity-row.tsx';

/** A transfer on its way from a draft to its arrival. */
export function StockTransferDetailScreen({ id }: { id: string }) {
  const transfer = useRead(call.inventory.loadStockTransfer, id);
  if (transfer) return <TransferSteps id={id} transfer={transfer} />;
  return (
    <Screen title="Transfer stok">
      {transfer === null && <CenteredNotice>Transfer tidak ditemukan</CenteredNotice>}
    </Screen>
  );
}

interface Arrival {
  /** What was typed, by line. */
  received: Readonly<Record<string, string>>;
  isDamaged: boolean;
}

const allArrived: Arrival = { received: {}, isDamaged: false };

function TransferSteps({ id, transfer }: { id: string; transfer: TransferDetail }) {
  const { number, status, note, fromName, toName, lines, canSend, canReceive, canCancel } = transfer;
  const { showMessage } = useFeedback();
  const arrival = useForm(
    allArrived,
    async ({ received, isDamaged }) => {
      const receivedMilli = Object.entries(received).map(([lineId, text]) => {
        const milli = parseQtyMilli(text);
        if (milli === null) throw validationError('Jumlah diterima tidak valid', `received.${lineId}`);
        return [lineId, milli] as const;
      });
      await call.inventory.receiveStockTransfer(id, new Map(receivedMilli), isDamaged ? 'DAMAGE' : 'NOTE');
    },
    { savedText: `Transfer diterima di ${toName}`, draft: `stock-arrival-${id}` },
  );
  const sending = useAction(
    () => call.inventory.sendStockTransfer(id),
    `Transfer dikirim — stok keluar dari ${fromName}`,
  );
  const cancelling = useAction(async () => {
    const cameBack = await call.inventory.cancelStockTransfer(id);
    showMessage(cameBack ? `Dibatalkan — stok kembali ke ${fromName}` : 'Draf dibatalkan');
  });
  const busy = arrival.busy || sending.busy || cancelling.busy;
  useUnsavedCheck({ busy, isChanged: canReceive && arrival.isChanged });
  const isShort = lines.some((line) => arrivedMilli(line, status, arrival.values) < line.sentMilli);
  return (
    <Screen
      title={number}
      footer={
        canSend ? (
          <FormFooter
            form={{ busy, submit: () => sending.run() }}
            submitLabel="Kirim"
            submitIcon={<Truck />}
            submitId="transfer-send-stock"
          />
        ) : (
          canReceive && (
            <FormFooter
              form={{ ...arrival, busy }}
              submitLabel="Terima"
              submitIcon={<Arrived />}
              submitId="transfer-receive-stock"
            />
          )
        )
      }
    >
      <MaxWidthContainer>
        <Typography variant="h6" component="p">
          {fromName} → {toName}
        </Typography>
        <Typography data-testid="stock-transfer-status">Status: {transferStatusLabel(status)}</Typography>
        {note && <Typography sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>{note}</Typography>}
        <SectionHeader title="Barang" />
        {canReceive && <Typography sx={{ mb: 1 }}>Sudah dicatat lewat Stok masuk? Isi 0.</Typography>}
        <Box ref={arrival.ref} sx={{ mx: -2, ...pageWideLists }}>
          <LongList rows={lines} idOf={(line) => line.id}>
            {(line) =>
              canReceive ? (
                <ArrivingLine line={line} arrival={arrival} />
              ) : (
                <ListItem component="div" divider>
                  <ListItemText primary={line.name} secondary={lineDetails(line, status)} />
                </ListItem>
              )
            }
          </LongList>
        </Box>
        {isShort && (
          <Typography sx={{ my: 1 }}>Ada yang tertinggal di {fromName}? Catat di sana lewat Stok masuk.</Typography>
        )}
        {canReceive && (
          <SwitchRow
            id="transfer-damage"
            label="Kekurangan dicatat rusak / hilang"
            hint="Mati = hanya dicatat sebagai selisih"
            checked={arrival.values.isDamaged}
            onChange={(isDamaged) => arrival.change({ isDamaged })}
          />
        )}
        {canCancel && (
          <Button
            variant="outlined"
            disabled={busy}
            data-testid="transfer-cancel-stock"
            onClick={() => cancelling.run()}
            sx={{ mt: 3 }}
          >
            Batalkan
          </Button>
        )}
      </MaxWidthContainer>
    </Screen>
  );
}

/** What came of a line, as far as somebody has said. */
const arrivedMilli = ({ id, sentMilli, receivedMilli }: TransferLineView, status: string, { received }: Arrival) =>
  status === 'RECEIVED' ? receivedMilli : (parseQtyMilli(received[id] ?? '') ?? sentMilli);

const sentText = ({ sentMilli, unitCode }: TransferLineView): string =>
  `Dikirim ${formatQtyWithUnit(sentMilli, unitCode)}`;

function lineDetails(line: TransferLineView, status: string): string {
  if (status === 'DRAFT') return `Akan dikirim ${formatQtyWithUnit(line.sentMilli, line.unitCode)}`;
  return status === 'RECEIVED' ? `${sentText(line)} · diterima ${formatQtyMilli(line.receivedMilli)}` : sentText(line);
}

function ArrivingLine({ line, arrival }: { line: TransferLineView; arrival: Form<Arrival> }) {
  const { id, name, sentMilli, unitCode } = line;
  const { received } = arrival.values;
  return (
    <QuantityRow
      name={name}
      details={sentText(line)}
      label="Diterima"
      unit={unitCode}
      data-testid={`transfer-received-${name}`}
      value={received[id] ?? formatQtyMilli(sentMilli)}
      onChange={(event) => arrival.change({ received: { ...received, [id]: event.target.value } })}
      {...arrival.mark(`received.${id}`)}
    />
  );
}
