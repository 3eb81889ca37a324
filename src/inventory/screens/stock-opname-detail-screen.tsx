import Done from '@mui/icons-material/Done';
import Menu from '@mui/icons-material/MoreVert';
import Save from '@mui/icons-material/SaveOutlined';
import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { Screen } from 'kovani_mobile_ui';
import { Fragment, useCallback, useState } from 'react';
import { invalidError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { Draft, useDraft } from '../../screen_pieces/drafts.ts';
import { Parts, pageWideLists } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useScanner } from '../../screen_pieces/scanner-keys.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { DocumentStatusChip } from '../../screen_pieces/status-labels.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import type { StockOpnameDetail, StockOpnameLine } from '../opname-records.ts';
import { countText, noEdit, noEdits, type OpnameEdit, type OpnameEdits } from './opname-edits.ts';
import { OpnameLineCard } from './opname-line-card.tsx';
import { useOpnameSteps } from './use-opname-steps.tsx';

/** One stock count: what was found of each kind of goods, until it is posted. */
export function StockOpnameDetailScreen({ id }: { id: string }) {
  const { answer: opname, refusal } = useReadOrRefusal(call.inventory.getStockOpname, id);
  return opname ? <OpnameCounts opname={opname} /> : <RefusedScreen refusal={refusal} />;
}

function OpnameCounts({ opname }: { opname: StockOpnameDetail }) {
  const { id, number, status, note, userName, lines, itemCount, countedCount } = opname;
  const isEditable = useMay('inventory.adjust') && status === 'DRAFT';
  const [typed] = useState(() => new Draft(`opname-${id}`, noEdits));
  const edits = useDraft(typed);
  const edit = useCallback(
    (lineId: string, part: OpnameEdit) => typed.change((now) => ({ ...now, [lineId]: { ...now[lineId], ...part } })),
    [typed],
  );
  const [{ search, scannedId }, setSearch] = useState<{ search: string; scannedId?: string }>({ search: '' });
  const [scans, setScans] = useState(0);
  const { save, post, openMenu, busy } = useOpnameSteps(opname, typed, ({ name }) => setSearch({ search: name }));
  useScanner({
    read: (code) => {
      const isSku = ({ sku }: StockOpnameLine) => sku?.toLowerCase() === code.toLowerCase();
      const line = lines.find(({ barcodes }) => barcodes.includes(code)) ?? lines.find(isSku);
      // Also when there is none: what is typed next mustn't become the count of the goods before.
      setSearch({ search: code, scannedId: line?.id });
      setScans((count) => count + 1);
      if (!line) throw invalidError(`Barcode ${code} tidak ada di opname ini`);
      return line.name;
    },
    // What was counted before holds from when it was typed, not from this scan.
    remember: () => {
      const before = typed.current();
      return () => typed.change(() => before);
    },
  });
  useUnsavedCheck(
    { busy, isChanged: isEditable && edits !== noEdits, discard: () => typed.change(() => noEdits) },
    unsavedQuestion,
    async () => (await save.run()) !== null,
  );

  const counted = lines.filter((line) => countText(line, edits[line.id] ?? noEdit).trim() !== '').length;
  return (
    <Screen
      title={number}
      actions={
        isEditable && (
          <IconButton aria-label="Menu" disabled={busy} onClick={() => openMenu.run()}>
            <Menu />
          </IconButton>
        )
      }
      footer={
        isEditable && (
          <Stack direction="row" sx={{ gap: 1, p: 1, maxWidth: 840, mx: 'auto', '& > *': { flex: '1 1 0', px: 0.5 } }}>
            <Button variant="outlined" startIcon={<Save />} disabled={busy} onClick={() => save.run()}>
              Simpan hitungan
            </Button>
            <Button variant="contained" startIcon={<Done />} disabled={busy} onClick={() => post.run()}>
              Ubah stok
            </Button>
          </Stack>
        )
      }
    >
      <Stack sx={{ minHeight: '100%', maxWidth: 840, mx: 'auto', pb: 2, ...pageWideLists }}>
        <ListHead>
          <Stack direction="row" useFlexGap sx={{ alignItems: 'center', flexWrap: 'wrap', gap: 1 }}>
            <DocumentStatusChip status={status} />
            <Typography>
              <Parts
                text={[`${isEditable ? counted : countedCount} dari ${itemCount} barang dihitung`, userName]
                  .filter(Boolean)
                  .join(' · ')}
              />
            </Typography>
          </Stack>
          {note && <Typography variant="body2">Catatan: {note}</Typography>}
          {status !== 'DRAFT' && <UnusedCounts lines={lines} edits={edits} />}
        </ListHead>
        {/* Drawn at once and from scratch after each scan, so that its goods get the focus also when they had it before. */}
        <Fragment key={scans}>
          <ListSearch
            hint="Cari nama, SKU, atau barcode"
            value={search}
            onChange={(text) => setSearch({ search: text })}
            // Goods whose code isn't known are looked for by their name.
            autoFocus={scans > 0 && !scannedId}
            leavesCodes
          />
          <LongList rows={matchingLines(lines, search)} idOf={({ id }) => id} empty="Tidak ada barang yang cocok">
            {(line) => (
              <OpnameLineCard
                line={line}
                edit={(isEditable && edits[line.id]) || noEdit}
                isScanned={line.id === scannedId}
                onEdit={isEditable ? edit : undefined}
              />
            )}
          </LongList>
        </Fragment>
      </Stack>
    </Screen>
  );
}

/** For who was still counting when somebody else posted the count, or gave it up. */
function UnusedCounts({ lines, edits }: { lines: readonly StockOpnameLine[]; edits: OpnameEdits }) {
  const unused = lines.filter(({ id }) => edits[id]?.count?.trim());
  if (unused.length === 0) return null;
  return (
    <Alert severity="warning" data-testid="opname-unused">
      <AlertTitle>Opname ditutup di HP lain sebelum hitungan Anda disimpan. Masukkan lagi di opname baru:</AlertTitle>
      {unused.map(({ id, name }) => (
        <div key={id}>{`${name}: ${edits[id]?.count}`}</div>
      ))}
    </Alert>
  );
}

const unsavedQuestion = (
  <ConfirmDialog
    title="Hitungan belum disimpan"
    text="Simpan dulu agar hitungan tidak hilang?"
    cancelLabel="Keluar tanpa simpan"
    confirmLabel="Simpan"
  />
);

function matchingLines(lines: readonly StockOpnameLine[], search: string): readonly StockOpnameLine[] {
  const typed = search.trim();
  const part = typed.toLowerCase();
  if (part === '') return lines;
  return lines.filter(
    ({ name, sku, barcodes }) =>
      name.toLowerCase().includes(part) || sku?.toLowerCase().includes(part) || barcodes.includes(typed),
  );
}
