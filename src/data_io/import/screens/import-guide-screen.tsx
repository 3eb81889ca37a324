import Download from '@mui/icons-material/Download';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Divider from '@mui/material/Divider';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { call } from '../../../screen_pieces/call.ts';
import { ChipRow } from '../../../screen_pieces/filters.tsx';
import { useRead } from '../../../screen_pieces/use-read.ts';
import { useShareFile } from '../../../screen_pieces/use-share-file.ts';
import { hintWithExample } from '../columns/column-spec.ts';
import type { GuideSection } from '../guide/import-guide.ts';

/** How files look that can be brought in, with templates to fill in. */
export function ImportGuideScreen() {
  const sections = useRead(call.dataIo.loadImportGuide);
  return (
    <Screen title="Panduan impor">
      <MaxWidthContainer>
        {sections?.map((section) => (
          <KindGuide key={section.kind} {...section} />
        ))}
      </MaxWidthContainer>
    </Screen>
  );
}

function KindGuide({ kind, label, description, columns }: GuideSection) {
  const template = useShareFile(call.dataIo.exportImportTemplate);
  const downloadButton = (format: 'xlsx' | 'csv', text: string) => (
    <Button
      variant="outlined"
      startIcon={<Download />}
      disabled={template.busy}
      data-testid={`import-template-${kind}-${format}`}
      onClick={() => template.run(kind, format)}
    >
      {text}
    </Button>
  );
  return (
    <Stack component="section" sx={{ gap: 1.5, mb: 4 }}>
      <SectionHeader title={label} />
      <Typography>{description}</Typography>
      <ChipRow>
        {downloadButton('xlsx', 'Templat Excel')}
        {downloadButton('csv', 'Templat CSV')}
      </ChipRow>
      <Card>
        <Stack divider={<Divider />} sx={{ px: 2 }}>
          {columns.map((column) => (
            <Stack key={column.key} sx={{ py: 1 }}>
              <Stack direction="row" sx={{ gap: 2, justifyContent: 'space-between' }}>
                <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere' }}>{column.key}</Typography>
                <Typography variant="body2" color={column.required ? 'primary' : 'textSecondary'}>
                  {column.required ? 'Wajib' : 'Opsional'}
                </Typography>
              </Stack>
              <Typography variant="body2" color="textSecondary">
                {hintWithExample(column)}
              </Typography>
            </Stack>
          ))}
        </Stack>
      </Card>
    </Stack>
  );
}
