import Check from '@mui/icons-material/Check';
import Download from '@mui/icons-material/Download';
import ErrorIcon from '@mui/icons-material/ErrorOutlined';
import Info from '@mui/icons-material/InfoOutlined';
import Save from '@mui/icons-material/SaveOutlined';
import Columns from '@mui/icons-material/ViewColumnOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import LinearProgress from '@mui/material/LinearProgress';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useClose, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { errorMessageText } from '../../../core/errors.ts';
import { groupThousands } from '../../../core/formats.ts';
import type { Progress } from '../../../core/long-work.ts';
import { call } from '../../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../../screen_pieces/confirm-dialog.tsx';
import { DoneSheet } from '../../../screen_pieces/done-sheet.tsx';
import { ChipRow, ChoiceChip } from '../../../screen_pieces/filters.tsx';
import { IconRow } from '../../../screen_pieces/icon-row.tsx';
import { LongList } from '../../../screen_pieces/long-list.tsx';
import { SaveButton } from '../../../screen_pieces/save-button.tsx';
import { useLongAction } from '../../../screen_pieces/use-long-action.ts';
import { useShareFile } from '../../../screen_pieces/use-share-file.ts';
import type { DryRun, ImportResult } from '../import-run.ts';
import type { ImportBatch } from '../prepare-import.ts';
import type { ImportRow } from '../rows/import-row.ts';
import { ImportRowItem } from './import-row-item.tsx';
import { useDryRun } from './use-dry-run.ts';

/** The preview closes with this when its user wants to pair the columns in another way. */
export const changeMapping = 'ubah-pasangan';

const titles = {
  products: 'jasa & sparepart',
  customers: 'pelanggan',
  receivables: 'saldo piutang',
  quota: 'sisa kuota paket',
};

/** What every row of the file would do. Closes with what was saved. */
export function ImportPreviewScreen({ batch }: { batch: ImportBatch }) {
  const { dryRun, error, progress } = useDryRun(batch);
  const title = `Pratinjau ${titles[batch.step]}`;
  if (dryRun) return <Preview title={title} batch={batch} dryRun={dryRun} />;
  return (
    <Screen title={title}>
      <MaxWidthContainer maxWidth={900}>
        {error === null ? <RowProgress progress={progress} /> : <BrokenFile error={error} />}
      </MaxWidthContainer>
    </Screen>
  );
}

function RowProgress({ progress }: { progress: Progress | null }) {
  const { done, total, text = 'Memeriksa' } = progress ?? { done: 0, total: 0 };
  return (
    <Stack sx={{ gap: 1.5 }}>
      <LinearProgress aria-label={text} {...(total > 0 && { variant: 'determinate', value: (100 * done) / total })} />
      <Typography data-testid="import-progress" sx={{ textAlign: 'center' }}>
        {text} {groupThousands(done)} dari {groupThousands(total)} baris…
      </Typography>
    </Stack>
  );
}

const BrokenFile = ({ error }: { error: unknown }) => (
  <Stack role="alert" sx={{ gap: 1.5, py: 4, alignItems: 'center', textAlign: 'center' }}>
    <ErrorIcon color="error" fontSize="large" />
    <Typography data-testid="import-file-error">{errorMessageText(error)}</Typography>
    <Typography color="textSecondary">
      Periksa baris judul kolom atau unduh templat lagi, lalu pilih file kembali.
    </Typography>
  </Stack>
);

const mostListed = 500;

type Filter = 'problems' | 'changes' | 'all';

interface PreviewProps {
  title: string;
  batch: ImportBatch;
  dryRun: DryRun;
}

function Preview({ title, batch, dryRun }: PreviewProps) {
  const close = useClose<ImportResult | typeof changeMapping>();
  const { rows } = dryRun;
  const wrong = rows.filter(({ errors }) => errors.length > 0);
  const right = rows.filter(({ errors }) => errors.length === 0);
  const countOf = (action: ImportRow['action']) => right.filter((row) => row.action === action).length;
  const changes = right.filter(({ action }) => action !== 'unchanged');
  const lists: Record<Filter, ImportRow[]> = { problems: wrong, changes, all: rows };
  const [filter, setFilter] = useState<Filter>(wrong.length > 0 ? 'problems' : changes.length > 0 ? 'changes' : 'all');
  const shown = lists[filter];
  const wrongRows = useShareFile(call.dataIo.exportWrongRows);
  const filterChip = (name: Filter, label: string) => (
    <ChoiceChip
      id={`import-filter-${name}`}
      label={`${label} (${groupThousands(lists[name].length)})`}
      selected={filter === name}
      onClick={() => setFilter(name)}
    />
  );
  return (
    <Screen
      title={title}
      footer={
        <SaveBar
          batch={batch}
          wrongCount={wrong.length}
          created={countOf('create')}
          updated={countOf('update')}
          onSaved={close}
        />
      }
    >
      <MaxWidthContainer maxWidth={900}>
        <Stack data-testid="import-preview-list" sx={{ gap: 1.5 }}>
          <Box>
            <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere' }}>
              {batch.fileName} · {groupThousands(rows.length)} baris data
            </Typography>
            <Typography color="textSecondary" data-testid="import-dry-run">
              Uji coba: belum ada yang disimpan.
            </Typography>
          </Box>
          {[batch.sheet.sheetNote, batch.headerNote, batch.totalNote, batch.choiceNote].map(
            (note) =>
              note && (
                <IconRow key={note} icon={<Check />}>
                  {note}
                </IconRow>
              ),
          )}
          <ChipRow>
            <Button startIcon={<Columns />} data-testid="import-change-mapping" onClick={() => close(changeMapping)}>
              Ubah pasangan
            </Button>
            {wrong.length > 0 && (
              <Button
                startIcon={<Download />}
                disabled={wrongRows.busy}
                data-testid="import-error-rows"
                onClick={() => wrongRows.run(batch, wrong)}
              >
                Unduh baris yang salah
              </Button>
            )}
          </ChipRow>
          <Box sx={{ display: 'grid', gap: 1, gridTemplateColumns: 'repeat(auto-fit, minmax(8.5rem, 1fr))' }}>
            <Counter id="stat-new" label="Baru" count={countOf('create')} />
            <Counter id="stat-update" label="Diperbarui" count={countOf('update')} />
            <Counter id="stat-same" label="Tidak berubah" count={countOf('unchanged')} />
            <Counter id="stat-error" label="Baris salah" count={wrong.length} alert={wrong.length > 0} />
          </Box>
          {dryRun.notes.map((note) => (
            <IconRow key={note} icon={<Info />}>
              {note}
            </IconRow>
          ))}
          <ChipRow>
            {filterChip('problems', 'Baris salah')}
            {filterChip('changes', 'Akan disimpan')}
            {filterChip('all', 'Semua')}
          </ChipRow>
          <LongList
            rows={shown.slice(0, mostListed)}
            idOf={({ line }) => String(line)}
            rowHeight={96}
            empty={filter === 'problems' ? 'Tidak ada baris yang salah.' : 'Tidak ada baris di sini.'}
          >
            {(row) => <ImportRowItem row={row} />}
          </LongList>
          {shown.length > mostListed && (
            <Typography color="textSecondary">
              … dan {groupThousands(shown.length - mostListed)} baris lainnya
            </Typography>
          )}
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

const Counter = ({
  id,
  label,
  count,
  alert = false,
}: {
  id: string;
  label: string;
  count: number;
  alert?: boolean;
}) => (
  <Card sx={{ p: 1.5 }}>
    <Typography data-testid={id} component="p" variant="h6" color={alert ? 'error' : undefined}>
      {groupThousands(count)}
    </Typography>
    <Typography variant="body2" color="textSecondary">
      {label}
    </Typography>
  </Card>
);

interface SaveBarProps {
  batch: ImportBatch;
  wrongCount: number;
  created: number;
  updated: number;
  onSaved: (result: ImportResult) => void;
}

function SaveBar({ batch, wrongCount, created, updated, onSaved }: SaveBarProps) {
  const { showDialog } = useNavigator();
  const saving = useLongAction(call.dataIo.saveImport);
  useStayOpen(saving.busy);
  const count = groupThousands(created + updated);
  const canSave = wrongCount === 0 && created + updated > 0;
  const save = async () => {
    const text = `${groupThousands(created)} data baru dan ${groupThousands(updated)} data diperbarui akan disimpan sekaligus. Bila ada yang gagal, tidak ada yang tersimpan.`;
    const isSure = await showDialog<boolean>(
      <ConfirmDialog title="Simpan impor?" text={text} confirmLabel="Simpan" ids={{ confirm: 'import-confirm' }} />,
    );
    const result = isSure ? await saving.run(batch) : null;
    if (!result) return;
    await showDialog(<ImportDone result={result} />);
    onSaved(result);
  };
  return (
    <MaxWidthContainer maxWidth={900}>
      <Stack sx={{ gap: 1 }}>
        {!canSave && (
          <Typography color={wrongCount > 0 ? 'error' : undefined} data-testid="import-blocked">
            {wrongCount > 0
              ? `Perbaiki ${groupThousands(wrongCount)} baris yang salah di file, simpan, lalu pilih file lagi. Tidak ada yang disimpan sebelum semua baris benar.`
              : 'Semua data sudah sama dengan yang tersimpan. Tidak ada yang perlu disimpan.'}
          </Typography>
        )}
        {saving.busy && <RowProgress progress={saving.progress} />}
        <SaveButton
          size="large"
          startIcon={<Save />}
          busy={saving.busy}
          disabled={!canSave}
          data-testid="import-save"
          onClick={save}
        >
          Simpan {count} data
        </SaveButton>
      </Stack>
    </MaxWidthContainer>
  );
}

const ImportDone = ({ result }: { result: ImportResult }) => (
  <DoneSheet title="Impor selesai" actions={null} doneId="import-done">
    <Stack data-testid="import-result" sx={{ gap: 1 }}>
      <Typography>{groupThousands(result.total)} baris diperiksa.</Typography>
      <Typography>
        {groupThousands(result.created)} data baru, {groupThousands(result.updated)} diperbarui,{' '}
        {groupThousands(result.unchanged)} tidak berubah.
      </Typography>
      {result.openingBalances > 0 && (
        <Typography>{groupThousands(result.openingBalances)} saldo awal dicatat ("Saldo awal impor").</Typography>
      )}
      <Typography>Data ikut sinkron ke HP / komputer lain saat sinkronisasi aktif.</Typography>
    </Stack>
  </DoneSheet>
);
