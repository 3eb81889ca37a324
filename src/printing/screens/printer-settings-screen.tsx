/*
 * Lets the user choose a Bluetooth printer, set the paper width, QR mode, drawer and automatic
 * printing, and try the result. The screen reads the stored settings once and hands them down with
 * one `change` function, through which the parts save what was tapped at once, without a save
 * button. Where printing isn't supported, a notice replaces all controls. The test buttons stand
 * in the footer while a printer is set.
 */
import Bluetooth from '@mui/icons-material/Bluetooth';
import Print from '@mui/icons-material/PrintOutlined';
import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import { MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { appIdentity } from '../../core/identity.ts';
import type { PrinterKind } from '../../platform/printer.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import {
  type DrawerKick,
  drawerKickLabels,
  hasPrinter,
  looksLikePrinter,
  type MobilePrinterSettings,
  printerDisplayName,
  type QrMode,
} from '../printer-settings.ts';
import { printJobs, usePrintOrShare } from './use-print-or-share.ts';

/**
 * Takes just the fields that change; the caller needs nothing from the result but its completion
 * or failure.
 */
type ChangeSettings = (part: Partial<MobilePrinterSettings>) => Promise<unknown>;

export function PrinterSettingsScreen() {
  const settings = useRead(call.printing.loadMobilePrinterSettings);
  // Until the settings are there the screen shows its title alone, so the parts below can rely on
  // complete settings.
  if (!settings) return <Screen title="Printer struk" />;
  if (!printJobs.isSupported) {
    return (
      <Screen title="Printer struk">
        <MaxWidthContainer>
          <Alert severity="info" data-testid="printer-unsupported">
            Browser ini tidak bisa mencetak ke printer Bluetooth, jadi struk dibagikan sebagai teks. Untuk mencetak,
            buka aplikasi ini dengan Chrome di HP Android.
          </Alert>
        </MaxWidthContainer>
      </Screen>
    );
  }
  // Saves the whole object: `part` is spread last and wins, while the other fields keep the values
  // of this render. Choosing 80 mm thus leaves the printer and the drawer setting as they were.
  const change: ChangeSettings = (part) => call.printing.saveMobilePrinterSettings({ ...settings, ...part });
  return (
    <Screen title="Printer struk" footer={hasPrinter(settings) && <TestPrints />}>
      <MaxWidthContainer>
        <ChosenPrinter settings={settings} change={change} />
        <PrintOptions settings={settings} change={change} />
      </MaxWidthContainer>
    </Screen>
  );
}

/**
 * Keyed by `PrinterKind`, so a new kind doesn't compile until it has its texts here.
 */
const waysToChoose: Readonly<Record<PrinterKind, { title: string; hint: string }>> = {
  classic: {
    title: 'Pilih printer Bluetooth',
    hint: 'Pasangkan dulu printernya di Pengaturan HP → Bluetooth',
  },
  lowEnergy: {
    title: 'Pilih printer Bluetooth LE',
    hint: 'Untuk printer yang tidak perlu dipasangkan dulu',
  },
};

/**
 * Shows the printer that is set, or that there is none, above a card for each kind that
 * `printJobs` offers. A name that doesn't look like a printer's brings a warning but doesn't block
 * the choice, which is already saved by then.
 */
function ChosenPrinter({ settings, change }: { settings: MobilePrinterSettings; change: ChangeSettings }) {
  const choose = useAction(async (kind: PrinterKind) => {
    const printer = await printJobs.choosePrinter(kind);
    // Without a chosen printer nothing is saved, and the earlier one stays set. Address and name
    // are saved together, so the name shown belongs to the address that is printed to.
    if (printer) await change({ mac: printer.address, name: printer.name });
  });
  // Clears both fields in one save, so that no old name outlives its address.
  const remove = useAction(() => change({ mac: null, name: null }));
  const isSet = hasPrinter(settings);
  // May be missing although a printer is set; a general label then stands in for it, and there is
  // no name to warn about.
  const name = printerDisplayName(settings);
  return (
    <>
      <Stack direction="row" sx={{ alignItems: 'center', gap: 1 }}>
        <ListItemText
          data-testid="printer-chosen"
          primary={isSet ? (name ?? 'Printer Bluetooth') : 'Belum diatur'}
          secondary={isSet ? 'Struk dicetak di printer ini' : 'Struk dibagikan sebagai teks sampai printer dipilih'}
          slotProps={{ primary: { component: 'h2', variant: 'h6' } }}
        />
        {isSet && (
          <Button disabled={remove.busy} onClick={remove.run}>
            Lepas
          </Button>
        )}
      </Stack>
      {isSet && name && !looksLikePrinter(name) && (
        <Alert severity="warning">Sepertinya ini bukan printer. Tekan Cetak uji untuk memastikannya.</Alert>
      )}
      <Stack sx={{ gap: 1, mt: 1 }}>
        {printJobs.kinds.map((kind) => (
          <Card key={kind}>
            <ListItemButton
              data-testid={`printer-choose-${kind}`}
              disabled={choose.busy}
              onClick={() => choose.run(kind)}
            >
              <ListItemIcon sx={{ color: 'secondary.main' }}>
                <Bluetooth />
              </ListItemIcon>
              <ListItemText primary={waysToChoose[kind].title} secondary={waysToChoose[kind].hint} />
            </ListItemButton>
          </Card>
        ))}
      </Stack>
    </>
  );
}

/**
 * The width also decides the size of a QR module in `encodeReceipt`: 5 dots below 80 mm, 6 from
 * there on.
 */
const paperWidths: Option<number>[] = [
  [58, '58 mm'],
  [80, '80 mm'],
];
/**
 * `image` sends the finished dots; `native` sends the text and leaves the drawing to the printer's
 * own command.
 */
const qrModes: Option<QrMode>[] = [
  ['image', 'Gambar'],
  ['native', 'Dibuat oleh printer'],
];
/**
 * `Object.entries` widens the keys to `string`, so the cast gives them their type back. The chips
 * follow the order of the labels object.
 */
const drawerKicks = Object.entries(drawerKickLabels) as Option<DrawerKick>[];

function PrintOptions({ settings, change }: { settings: MobilePrinterSettings; change: ChangeSettings }) {
  // One action serves all the controls below, each of which passes an object with its single
  // field.
  const { run } = useAction(change);
  const { widthMm, qrMode, drawerKick, autoPrintTicket } = settings;
  return (
    <>
      <Choice
        title="Lebar kertas"
        options={paperWidths}
        chosen={widthMm}
        onChoose={(width) => run({ widthMm: width })}
      />
      <Choice title="Kode QR" options={qrModes} chosen={qrMode} onChoose={(mode) => run({ qrMode: mode })} />
      <Choice
        title="Buka laci uang saat cetak struk"
        options={drawerKicks}
        chosen={drawerKick}
        onChoose={(kick) => run({ drawerKick: kick })}
      />
      <Box sx={{ mt: 2 }}>
        <SwitchRow
          id="printer-on-intake"
          label={appIdentity.printOnIntakeLabel}
          checked={autoPrintTicket}
          onChange={(isOn) => run({ autoPrintTicket: isOn })}
        />
      </Box>
    </>
  );
}

/**
 * The value comes first: it is what gets saved, while the label is only shown.
 */
type Option<Value> = readonly [value: Value, label: string];

interface ChoiceProps<Value> {
  title: string;
  options: readonly Option<Value>[];
  /**
   * Compared with `===`; a stored value that isn't among the options leaves every chip unselected.
   */
  chosen: Value;
  onChoose: (value: Value) => void;
}

/**
 * Keeps no state of its own: the selection follows `chosen`, so it moves when new settings arrive.
 * Values are strings or numbers because they serve as React keys and as part of the chip's id,
 * such as `printer-58`. The ids don't name their group, so values must differ between groups too.
 */
function Choice<Value extends string | number>({ title, options, chosen, onChoose }: ChoiceProps<Value>) {
  return (
    <>
      <SectionHeader title={title} />
      <ChipRow>
        {options.map(([value, label]) => (
          <ChoiceChip
            key={value}
            id={`printer-${value}`}
            label={label}
            selected={value === chosen}
            onClick={() => onChoose(value)}
          />
        ))}
      </ChipRow>
    </>
  );
}

/** What tells whether the settings are right. */
function TestPrints() {
  const { showMessage } = useFeedback();
  // The test page takes the same print-or-share path as a document, whereas the drawer test below
  // sends its job directly.
  const page = usePrintOrShare(call.printing.loadTestPage);
  const drawer = useAction(async () => {
    // The text for the user comes with the job but is shown only after sending has succeeded; a
    // failure skips it and is left to `useAction`.
    const { job, doneText } = await call.printing.loadDrawerTest();
    await printJobs.sendPrintJob(job);
    showMessage(doneText);
  });
  return (
    <MaxWidthContainer>
      <Stack direction="row" sx={{ gap: 1 }}>
        <Button
          variant="outlined"
          data-testid="printer-test-drawer"
          loading={drawer.busy}
          onClick={drawer.run}
          sx={{ flex: 1 }}
        >
          Tes laci
        </Button>
        <Button
          variant="contained"
          data-testid="printer-test-page"
          startIcon={<Print />}
          loading={page.busy}
          loadingPosition="start"
          onClick={() => page.run()}
          sx={{ flex: 2 }}
        >
          Cetak uji
        </Button>
      </Stack>
    </MaxWidthContainer>
  );
}
