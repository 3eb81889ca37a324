import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { clampLines } from 'kovani_mobile_ui';
import { StatusLabel } from '../../../screen_pieces/status-labels.tsx';
import type { ImportRow } from '../rows/import-row.ts';

const states: Readonly<Record<ImportRow['action'], string>> = {
  create: 'Baru',
  update: 'Diperbarui',
  unchanged: 'Tidak berubah',
};

/** One row of the file, and what becomes of it. */
export function ImportRowItem({ row }: { row: ImportRow }) {
  const { line, label, action, isRenamed, errors, warnings, values } = row;
  const isWrong = errors.length > 0;
  return (
    <Stack
      direction="row"
      data-testid={`import-row-${line}`}
      sx={{ gap: 1.5, px: 2, py: 1, borderBottom: 1, borderColor: 'divider' }}
    >
      <Box sx={{ width: '3.25rem', flexShrink: 0, textAlign: 'center' }}>
        <Typography variant="caption" color="textSecondary" component="div">
          Baris
        </Typography>
        <Typography sx={{ fontWeight: 600 }}>{line}</Typography>
      </Box>
      <Box sx={{ flexGrow: 1, minWidth: 0, overflowWrap: 'anywhere' }}>
        <Typography sx={{ fontWeight: 600, ...clampLines(2) }}>{label || '(tanpa nama)'}</Typography>
        <Typography variant="body2" color={isWrong ? 'error' : 'textSecondary'}>
          {isWrong ? 'Salah' : states[action]}
        </Typography>
        {!isWrong && isRenamed && <StatusLabel tone="warning">Data yang ada ganti nama</StatusLabel>}
        {errors.map((error) => (
          <Typography key={error} variant="body2" color="error">
            Baris {line}: {error}
          </Typography>
        ))}
        {!isWrong &&
          values.map((value) => (
            <Typography key={value} variant="body2" color={isRenamed ? 'warning' : undefined} sx={{ fontWeight: 500 }}>
              {value}
            </Typography>
          ))}
        {warnings.map((warning) => (
          <Typography key={warning} variant="body2">
            {warning}
          </Typography>
        ))}
      </Box>
    </Stack>
  );
}
