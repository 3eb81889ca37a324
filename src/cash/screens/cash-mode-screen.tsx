import Info from '@mui/icons-material/InfoOutlined';
import RadioButtonChecked from '@mui/icons-material/RadioButtonChecked';
import RadioButtonUnchecked from '@mui/icons-material/RadioButtonUnchecked';
import Tune from '@mui/icons-material/Tune';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import Chip from '@mui/material/Chip';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Switch from '@mui/material/Switch';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { formatShortDateTime } from '../business-day.ts';
import { type CashRecordingMode, cashModeLabels, onlyOwnerChangesCash } from '../recording-mode.ts';
import { DayStartDialog, dayStartText } from './day-start-dialog.tsx';
import { useCashModeChange } from './use-cash-mode-change.tsx';
import { useDrawerCounts } from './use-drawer-counts.tsx';

const title = 'Cara mencatat uang laci';

/** The way to this screen from the title bar of a drawer's screen. */
export function CashModeButton() {
  const { push } = useNavigator();
  return (
    <IconButton aria-label={title} onClick={() => push(<CashModeScreen />)}>
      <Tune />
    </IconButton>
  );
}

const modes: readonly { mode: CashRecordingMode; tag?: string; hint: string }[] = [
  {
    mode: 'NO_SHIFT',
    tag: 'Paling mudah',
    hint: 'Cocok bila Anda jaga toko sendiri. Langsung terima uang tanpa buka shift. Uang laci tetap tercatat per hari.',
  },
  {
    mode: 'SHIFT',
    hint: 'Cocok bila kasir bergantian. Tiap kasir buka shift dengan modal awal dan menghitung uang saat tutup.',
  },
];

/** The owner says how the store keeps its drawers; everybody else can read it here. */
export function CashModeScreen() {
  const isOwner = useSession().systemRole === 'OWNER';
  const page = useRead(call.cash.loadCashModeScreen);
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { openOwnerShiftClose } = useDrawerCounts();
  const changeMode = useCashModeChange();
  const switchCountCard = useAction((countCard: boolean) => call.cash.saveCashDisplaySettings({ countCard }));
  const chooseDayStart = useAction(async (current: number) => {
    const dayStartHour = await showDialog<number>(<DayStartDialog current={current} />);
    if (dayStartHour === undefined) return;
    await call.cash.saveCashDisplaySettings({ dayStartHour });
    showMessage(`Ganti hari laci ${dayStartText(dayStartHour)}`);
  });
  if (!page) return <Screen title={title} />;

  const changesDailyDrawer = isOwner && page.mode === 'NO_SHIFT';
  return (
    <Screen title={title}>
      <MaxWidthContainer>
        <Typography sx={{ fontWeight: 600, mb: 2 }}>{page.businessName}</Typography>
        <Stack role="radiogroup" aria-label={title} sx={{ gap: 1.5 }}>
          {modes.map((option) => (
            <ModeOption
              key={option.mode}
              {...option}
              selected={option.mode === page.mode}
              onClick={isOwner ? () => changeMode.run(option.mode, page) : undefined}
            />
          ))}
        </Stack>
        {page.staffAdvice && (
          <Stack direction="row" data-testid="cash-staff-note" sx={{ gap: 1.5, mt: 2 }}>
            <Info color="info" />
            <Typography>{page.staffAdvice}</Typography>
          </Stack>
        )}
        <RowList sx={{ my: 2 }}>
          <ListItemButton
            divider
            data-testid="cash-day-start"
            disabled={!changesDailyDrawer}
            onClick={() => chooseDayStart.run(page.dayStartHour)}
          >
            <ListItemText primary="Ganti hari laci" secondary="Untuk Tanpa shift" />
            <Typography>{dayStartText(page.dayStartHour)}</Typography>
          </ListItemButton>
          <ListItem divider component="label" data-testid="cash-count-card">
            <ListItemText
              primary={'Kartu "Hitung uang laci"'}
              secondary="Muncul di beranda sesudah jam tutup, tanpa notifikasi. Untuk Tanpa shift"
              sx={{ opacity: changesDailyDrawer ? undefined : (theme) => theme.palette.action.disabledOpacity }}
            />
            <Switch
              checked={page.countCard}
              disabled={!changesDailyDrawer || switchCountCard.busy}
              onChange={(_, checked) => switchCountCard.run(checked)}
            />
          </ListItem>
        </RowList>
        {page.openShifts.length > 0 && (
          <>
            <SectionHeader title="Shift yang masih terbuka" />
            <List disablePadding>
              {page.openShifts.map((shift) => (
                <ListItem key={shift.shiftId} divider data-testid={`cash-open-shift-${shift.shiftId}`}>
                  <ListItemText
                    primary={shift.userName}
                    secondary={`Sejak ${formatShortDateTime(shift.openedAt)} · uang seharusnya ${formatRupiah(shift.expectedCash)}`}
                  />
                  <Button onClick={() => openOwnerShiftClose(shift)}>Tutup</Button>
                </ListItem>
              ))}
            </List>
          </>
        )}
        <Typography data-testid="cash-mode-footer" color="textSecondary" sx={{ mt: 2 }}>
          {isOwner ? 'Hanya Pemilik yang bisa mengganti. Riwayat lama tidak dihapus.' : onlyOwnerChangesCash}
        </Typography>
      </MaxWidthContainer>
    </Screen>
  );
}

interface ModeOptionProps {
  mode: CashRecordingMode;
  tag?: string;
  hint: string;
  selected: boolean;
  /** Left out for who may only read. */
  onClick?: () => void;
}

function ModeOption({ mode, tag, hint, selected, onClick }: ModeOptionProps) {
  const Mark = selected ? RadioButtonChecked : RadioButtonUnchecked;
  return (
    <Card sx={{ border: 2, borderColor: selected ? 'secondary.main' : 'transparent' }}>
      <CardActionArea
        role="radio"
        aria-checked={selected}
        data-testid={`cash-mode-${mode}`}
        disabled={!onClick}
        onClick={onClick}
        sx={{ display: 'flex', alignItems: 'flex-start', gap: 1.5, p: 2 }}
      >
        <Mark color={selected ? 'primary' : 'action'} />
        <Box sx={{ flexGrow: 1 }}>
          <Stack direction="row" sx={{ alignItems: 'center', flexWrap: 'wrap', columnGap: 1 }}>
            <Typography sx={{ fontWeight: 700 }}>{cashModeLabels[mode]}</Typography>
            {tag && <Chip size="small" color="success" variant="outlined" label={tag} sx={{ minHeight: 0 }} />}
          </Stack>
          <Typography variant="body2" color="textSecondary">
            {hint}
          </Typography>
        </Box>
      </CardActionArea>
    </Card>
  );
}
