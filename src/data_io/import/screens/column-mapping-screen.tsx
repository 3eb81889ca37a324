import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { clampLines, MaxWidthContainer, Screen, useClose } from 'kovani_mobile_ui';
import { useMemo, useState } from 'react';
import { groupThousands } from '../../../core/formats.ts';
import { firstLetters } from '../../../core/texts.ts';
import { SelectField } from '../../../screen_pieces/select-field.tsx';
import { StatusLabel } from '../../../screen_pieces/status-labels.tsx';
import { type ColumnChoice, columnMappingProblems } from '../columns/column-choice.ts';
import type { ColumnMatch } from '../columns/match-columns.ts';
import { columnLabel } from '../columns/synonyms.ts';
import type { ImportBatch, ImportTable } from '../prepare-import.ts';

/** Tells for each column of the file what it holds. Closes with the choice. */
export function ColumnMappingScreen({ batch }: { batch: ImportBatch }) {
  const { kind, columns, sheet, fileName, matches, headerNote } = batch;
  const close = useClose<ColumnChoice>();
  const [choice, setChoice] = useState<ColumnChoice>(batch.choice);
  const examples = useMemo(() => sheet.headers.map((_, column) => firstValues(sheet, column)), [sheet]);
  const problems = columnMappingProblems(kind, columns, choice);
  return (
    <Screen
      title="Pasangkan kolom"
      footer={
        <MaxWidthContainer>
          <Stack sx={{ gap: 1 }}>
            {problems.map((problem) => (
              <Typography key={problem} color="error" data-testid={`mapping-error-${problem}`}>
                {problem}
              </Typography>
            ))}
            <Button
              variant="contained"
              size="large"
              disabled={problems.length > 0}
              data-testid="mapping-continue"
              onClick={() => close(choice)}
            >
              Lanjut ke pratinjau
            </Button>
          </Stack>
        </MaxWidthContainer>
      }
    >
      <MaxWidthContainer>
        <Stack data-testid="mapping-list" sx={{ gap: 2 }}>
          <Typography>
            Pilih kolom Kovani untuk tiap kolom di file Anda. Yang tidak perlu, pilih Tidak dipakai.
          </Typography>
          <Typography color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
            {fileName} · {groupThousands(sheet.dataRows.length)} baris data
          </Typography>
          {sheet.sheetNote && <Typography>{sheet.sheetNote}</Typography>}
          {headerNote && <Typography data-testid="mapping-header-line">{headerNote}</Typography>}
          {sheet.headers.map((header, index) => {
            const values = examples[index] as string[];
            if (header === '' && values.length === 0) return null;
            return (
              <FileColumn
                // biome-ignore lint/suspicious/noArrayIndexKey: columns may share a title and never move
                key={index}
                index={index}
                header={header}
                values={values}
                match={matches[index] as ColumnMatch}
                batch={batch}
                choice={choice}
                onChoose={(key) => setChoice(choice.with(index, key))}
              />
            );
          })}
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

function firstValues({ dataRows }: ImportTable, column: number): string[] {
  const values: string[] = [];
  for (const { cells } of dataRows) {
    const value = cells[column]?.trim();
    if (value) values.push(firstLetters(value, 200));
    if (values.length === 3) break;
  }
  return values;
}

interface FileColumnProps {
  index: number;
  header: string;
  values: readonly string[];
  match: ColumnMatch;
  batch: ImportBatch;
  choice: ColumnChoice;
  onChoose: (key: string | null) => void;
}

function FileColumn({ index, header, values, match, batch: { kind, columns }, choice, onChoose }: FileColumnProps) {
  const chosen = choice[index] ?? null;
  const isRequired = columns.some(({ key, required }) => required && key === chosen);
  const options = columns.map(({ key, required }) => {
    const isTaken = choice.some((other, place) => other === key && place !== index);
    return {
      id: key as string | null,
      name: `${columnLabel(kind, key)}${required ? ' (wajib)' : ''}${isTaken ? ' · sudah dipakai' : ''}`,
    };
  });
  return (
    <Card data-testid={`mapping-col-${index}`}>
      <Stack sx={{ gap: 1, p: 2 }}>
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
          <Typography component="h2" sx={{ fontWeight: 600, overflowWrap: 'anywhere', ...clampLines(3) }}>
            {header || '(kolom tanpa judul)'}
          </Typography>
          {isRequired && <StatusLabel tone="info">Wajib</StatusLabel>}
          {match.level === 'guess' && match.key === chosen && (
            <StatusLabel tone="warning">Tebakan, mohon dicek</StatusLabel>
          )}
        </Stack>
        <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere', ...clampLines(4) }}>
          Contoh isi: {values.join(' · ') || '(kosong)'}
        </Typography>
        <SelectField
          label="Kolom Kovani"
          id={`mapping-pick-${index}`}
          value={chosen}
          options={[...options, { id: null, name: 'Tidak dipakai' }]}
          onChange={onChoose}
          helperText={chosen === null ? reasonForNone(kind, match) : undefined}
        />
      </Stack>
    </Card>
  );
}

function reasonForNone(kind: ImportBatch['kind'], { level, takenKey }: ColumnMatch): string | undefined {
  if (takenKey) return `Kolom Kovani ${columnLabel(kind, takenKey)} sudah dipasangkan ke kolom lain.`;
  return level === 'ignored' ? 'Kolom harga modal diabaikan (butuh akses "Lihat harga modal").' : undefined;
}
