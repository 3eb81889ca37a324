import Check from '@mui/icons-material/Check';
import Guide from '@mui/icons-material/MenuBookOutlined';
import UploadFile from '@mui/icons-material/UploadFile';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { groupThousands } from '../../../core/formats.ts';
import { call } from '../../../screen_pieces/call.ts';
import { StatusLabel } from '../../../screen_pieces/status-labels.tsx';
import { useRead } from '../../../screen_pieces/use-read.ts';
import type { ListedStep } from '../import-steps.ts';
import { ImportGuideScreen } from './import-guide-screen.tsx';
import { useImportStep } from './use-import-step.tsx';

const steps: Readonly<Record<ListedStep, { title: string; description: string; noun: string }>> = {
  products: {
    title: '1. Jasa & sparepart',
    description: 'Nama, harga jual, stok, SKU atau barcode.',
    noun: 'jasa & sparepart',
  },
  customers: {
    title: '2. Pelanggan',
    description: 'Nama dan nomor HP, juga alamat, tanggal lahir, poin, dan saldo bila ada.',
    noun: 'pelanggan',
  },
  receivables: {
    title: '3. Saldo piutang (tidak wajib)',
    description: 'Nama, nomor HP, dan sisa piutang tiap pelanggan. Impor ulang tidak membuat piutang kedua.',
    noun: 'saldo piutang',
  },
};

/** Everything that a shop brings along from another app, one file after the other. */
export function ImportScreen() {
  const { push } = useNavigator();
  const states = useRead(call.dataIo.loadImportSteps);
  const { run, runningStep } = useImportStep();
  return (
    <Screen title="Pindah dari aplikasi lain">
      <MaxWidthContainer>
        <Stack data-testid="migration-list" sx={{ gap: 2 }}>
          <Typography>Ekspor data dari aplikasi lama ke Excel atau CSV, lalu pilih filenya di sini.</Typography>
          <Typography color="textSecondary">
            Kolom dikenali otomatis. Bila ada yang belum cocok, Anda memasangkannya sendiri sebelum pratinjau. Data yang
            sama tidak tercatat dua kali.
          </Typography>
          {states?.map(({ step, isAllowed, doneRows }) => (
            <Card key={step} data-testid={`migration-step-${step}`}>
              <Stack sx={{ gap: 1, p: 2, alignItems: 'flex-start' }}>
                <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
                  <Typography component="h2" sx={{ fontWeight: 600 }}>
                    {steps[step].title}
                  </Typography>
                  {doneRows !== null && (
                    <StatusLabel tone="success">
                      <Check />
                      Selesai
                    </StatusLabel>
                  )}
                </Stack>
                <Typography color="textSecondary">{steps[step].description}</Typography>
                {doneRows !== null && (
                  <Typography data-testid={`migration-done-${step}`}>
                    Sudah diimpor: {groupThousands(doneRows)} {steps[step].noun}.
                  </Typography>
                )}
                {!isAllowed && <Typography>Anda belum punya akses untuk mengimpor data ini.</Typography>}
                <Button
                  variant={doneRows === null ? 'contained' : 'outlined'}
                  color="secondary"
                  startIcon={<UploadFile />}
                  disabled={!isAllowed || runningStep !== null}
                  data-testid={`migration-pick-${step}`}
                  onClick={() => run(step)}
                >
                  {runningStep === step ? 'Membaca file…' : doneRows === null ? 'Pilih file' : 'Pilih file lagi'}
                </Button>
              </Stack>
            </Card>
          ))}
          <Button
            startIcon={<Guide />}
            data-testid="import-guide"
            onClick={() => push(<ImportGuideScreen />)}
            sx={{ alignSelf: 'flex-start' }}
          >
            Panduan & templat
          </Button>
          <Typography color="textSecondary">
            File dibaca di HP ini saja dan tidak dikirim ke mana pun. Urutan yang disarankan: produk, lalu pelanggan,
            lalu saldo piutang.
          </Typography>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
