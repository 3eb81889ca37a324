/*
 * Records one expense, with an optional photo of its receipt. The loaded start data bring the
 * expense's id, the categories and what the user may choose from. Saving settles the photo, the
 * amount and the times, records the expense, and then sends the photo under the same id, so the
 * order matters. The photo lives beside the form's values, in state and in an object shared with
 * the photo section, and saving looks at both.
 */
import PhotoCamera from '@mui/icons-material/PhotoCameraOutlined';
import PhotoLibrary from '@mui/icons-material/PhotoLibraryOutlined';
import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { Screen, SectionHeader, useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { formatDayMonth, localDateOf } from '../../core/dates.ts';
import { AppError } from '../../core/errors.ts';
import { amountFromField } from '../../core/formats.ts';
import { isoUtc, nowIso } from '../../core/time.ts';
import { call, startLongWork } from '../../screen_pieces/call.ts';
import { DateTimeField } from '../../screen_pieces/date-time-field.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { MoneyField, RadioRows, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { ChosenPhotos, usePhotoSource } from '../../screen_pieces/photo-picker.tsx';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { accountWithBalance } from '../account-text.ts';
import type { ExpenseFormStart } from '../expense-form.ts';
import { priveCategory } from '../expense-text.ts';
import { usePaidAt } from './use-paid-at.tsx';

const title = 'Catat pengeluaran';

/** Closes with true once the expense is saved. */
export function ExpenseFormScreen() {
  const start = useRead(call.finance.loadExpenseForm);
  return start ? <ExpenseForm start={start} /> : <Screen title={title} />;
}

/**
 * Start values that don't depend on the loaded data. The amount is the text of the field and
 * becomes a number when it is saved or shown to the drawer choice; a null category means that none
 * has been picked.
 */
const emptyExpense = {
  category: null as string | null,
  amount: '',
  payee: '',
  note: '',
  isPrive: false,
  drawerId: null as string | null,
};

function ExpenseForm({ start }: { start: ExpenseFormStart }) {
  // Without `accounts` the user has no say in the source: the account field gives way to a plain
  // text, the prive switch is left out, and accountId keeps the drawer account it starts with.
  const { id, categories, accounts, drawerAccountId, canPay, hasOwnShift } = start;
  const close = useClose<boolean>();
  const { showMessage } = useFeedback();
  const paidAt = usePaidAt();
  // Not one of the form's values, so the form can't notice it by itself. That is why isChanged is
  // widened with `photo !== null` where the form is handed to the screen.
  const [photo, setPhoto] = useState<Uint8Array | null>(null);
  // The initializer makes one object for the life of the form. A new one per render would part the
  // photo section, which adds to it, from a save that reads it later.
  const [chosen] = useState(() => new ChosenPhotos<Uint8Array>());
  const known = { ...emptyExpense, id, at: paidAt.now, accountId: drawerAccountId };

  const save = async (typed: typeof known) => {
    // Waits for the photos handed to `chosen` and takes the last of them; if there are none,
    // at(-1) is undefined and the photo in state counts. When that is null too, no receipt is
    // sent.
    const receipt = (await chosen.read()).at(-1) ?? photo;
    const amount = amountFromField(typed.amount);
    // Two times are kept apart: `takenAt` is the answer of paidAt for this account, drawer and
    // amount, and `at` is when the expense took place. If the time field still holds its start
    // value, both are the same; otherwise `at` is the typed time in UTC.
    const takenAt = await paidAt.timeOf(typed.at, { ...typed, amount });
    const at = typed.at === paidAt.now ? takenAt : isoUtc(new Date(typed.at));
    // Switching to prive hides the categories without clearing the one picked before, so prive has
    // to win here.
    const category = typed.isPrive ? priveCategory : (typed.category ?? '');
    // The spread must come first: `typed` still holds the amount as text, the time as typed and a
    // category that may be null, and the named values replace them.
    const { number } = await call.finance.recordExpense({ ...typed, category, amount, at, takenAt });
    // Null when there is no photo or it went well, otherwise the text of what went wrong. The
    // expense is recorded by now, so this text merely extends the message and keeps it up for 10
    // seconds instead of 4.
    const problem = receipt && (await sendReceipt(typed.id, receipt));
    // The list behind this form shows today's.
    const day = localDateOf(at) === localDateOf(nowIso()) ? '' : ` di ${formatDayMonth(at)}`;
    showMessage(`Pengeluaran ${number} tersimpan${day}${problem ? ` — foto nota belum terkirim (${problem})` : ''}`, {
      seconds: problem ? 10 : 4,
    });
    close(true);
  };
  const form = useForm(known, save, {
    draft: 'expense',
    // Undefined means no complaint. A category is asked for as long as the expense isn't prive,
    // whose category is filled in on saving.
    check: ({ category, isPrive, at }) => ({
      category: category === null && !isPrive ? 'Pilih kategori dulu' : undefined,
      at: paidAt.problemOf(at),
    }),
  });
  // The present values also decide which fields are drawn. A picked category stays in them while
  // prive is on, so it is selected again when prive is switched off.
  const { field, values } = form;
  /** The draft must know the id: a page that was lost while it saved then finds the expense recorded. */
  const changeKind = (kind: Partial<Pick<typeof known, 'category' | 'isPrive'>>) =>
    form.change({ ...kind, id: values.id });

  return (
    <FormScreen
      title={title}
      form={{ ...form, isChanged: form.isChanged || photo !== null }}
      submitLabel="Simpan pengeluaran"
      submitId="expense-save"
    >
      {!canPay && <Alert severity="warning">Buka shift dulu: pengeluaran kasir diambil dari uang di laci.</Alert>}
      {accounts && (
        <SwitchRow
          id="expense-prive"
          label="Prive (uang pribadi pemilik)"
          hint="Tidak dihitung sebagai biaya usaha di laba bersih"
          {...form.toggle('isPrive')}
          onChange={(isPrive) => changeKind({ isPrive })}
        />
      )}
      {!values.isPrive && (
        <>
          <SectionHeader title="Kategori" />
          <RadioRows
            label="Kategori"
            options={categories.map(({ name, description }) => ({
              value: name,
              label: name,
              hint: description ?? undefined,
              id: `expense-cat-${name}`,
            }))}
            {...form.choice('category')}
            onChange={(category) => changeKind({ category })}
          />
        </>
      )}
      <MoneyField label="Nominal" {...field('amount')} />
      <DateTimeField label="Tanggal & jam" {...paidAt.range} {...field('at')} />
      {accounts ? (
        <SelectField
          id="expense-account"
          label="Sumber akun"
          options={accounts.map(accountWithBalance)}
          {...form.choice('accountId')}
        />
      ) : (
        <Typography>
          Sumber akun: {hasOwnShift ? 'Kas cabang (uang di laci shift Anda)' : 'Kas cabang (uang di laci)'}
        </Typography>
      )}
      <WhoseDrawer accountId={values.accountId} taken={amountFromField(values.amount)} {...form.choice('drawerId')} />
      <TextField label="Penerima / toko (opsional)" {...field('payee')} />
      <TextField label="Keterangan (opsional)" multiline minRows={2} {...field('note')} />
      <ReceiptPhoto photo={photo} chosen={chosen} onChange={setPhoto} />
    </FormScreen>
  );
}

/**
 * Says what keeps the photo from the server: the expense itself is saved. Once the photo lies safe on this phone, nobody waits
 * for the rest.
 */
const sendReceipt = (expenseId: string, photo: Uint8Array): Promise<string | null> =>
  new Promise((resolve, reject) => {
    // A promise settles once. When the callback has resolved it, a later failure of `result`
    // changes nothing for the waiting save and isn't reported by it.
    const { result } = startLongWork(call.finance.sendExpenseReceipt, [expenseId, photo], () => resolve(null));
    // An AppError becomes the text that the user reads beside the saved expense. Other errors
    // reject, which ends the save before its message and before the form closes.
    result.then(
      () => resolve(null),
      (error) => (error instanceof AppError ? resolve(error.message) : reject(error)),
    );
  });

/**
 * The form owns both the photo and `chosen`; this must be the same object that its save reads.
 */
interface ReceiptPhotoProps {
  photo: Uint8Array | null;
  chosen: ChosenPhotos<Uint8Array>;
  onChange: (photo: Uint8Array | null) => void;
}

function ReceiptPhoto({ photo, chosen, onChange }: ReceiptPhotoProps) {
  const takeFrom = usePhotoSource({ longestSide: 1200, quality: 0.75 });
  const replaceFrom = async (source: 'CAMERA' | 'GALLERY') => {
    // The taking runs inside chosen.add, which passes its own onChosen on to the photo source.
    // Saving awaits the same object, so it can include a photo that hasn't reached the state yet.
    const taken = await chosen.add((onChosen) => takeFrom(source, onChosen));
    // Coming back without a photo keeps the earlier one. A new photo replaces it, as an expense
    // has a single receipt here.
    if (taken) onChange(taken);
  };
  return (
    <div>
      <SectionHeader title="Foto nota (opsional)" />
      {photo && (
        <Box sx={{ mb: 1 }}>
          <PhotoPicture photo={photo} alt="Foto nota" sx={{ width: 1, height: 180, objectFit: 'cover' }} />
          <Button onClick={() => onChange(null)}>Hapus foto</Button>
        </Box>
      )}
      <Stack direction="row" sx={{ gap: 1, '& > *': { flex: 1 } }}>
        <Button variant="outlined" startIcon={<PhotoCamera />} onClick={() => replaceFrom('CAMERA')}>
          Kamera
        </Button>
        <Button variant="outlined" startIcon={<PhotoLibrary />} onClick={() => replaceFrom('GALLERY')}>
          Galeri
        </Button>
      </Stack>
      <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
        Foto dikirim ke server saat online (butuh sinkronisasi aktif).
      </Typography>
    </div>
  );
}
