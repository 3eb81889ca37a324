import Block from '@mui/icons-material/Block';
import { useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import type { Draft } from '../../screen_pieces/drafts.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { readings } from '../../screen_pieces/use-read.ts';
import type { StockOpnameDetail, StockOpnameLine } from '../opname-records.ts';
import { countEntries, noEdits, type OpnameEdits, withoutSaved } from './opname-edits.ts';

/**
 * Saving, posting and giving up a count. Among hundreds of lines a refusal is of no use without the one that it is
 * about: `onRefused` gets it.
 */
export function useOpnameSteps(
  { id, lines }: StockOpnameDetail,
  typed: Draft<OpnameEdits>,
  onRefused: (line: StockOpnameLine) => void,
) {
  const { showDialog, showSheet } = useNavigator();
  const { showMessage } = useFeedback();

  const saveCounts = async () => {
    const edits = typed.current();
    const entries = countEntries(lines, edits);
    if (entries.length > 0) await call.inventory.saveOpnameCounts(id, entries);
    // What is stored has to be there before what was typed goes.
    await readings.invalidateQueries();
    typed.change((now) => withoutSaved(now, edits));
  };
  const findingRefused = async (work: () => Promise<void>) => {
    try {
      await work();
    } catch (error) {
      const refused = error instanceof AppError && lines.find((line) => line.id === error.field);
      if (refused) onRefused(refused);
      throw error;
    }
  };

  const save = useAction(() => findingRefused(saveCounts), 'Hitungan disimpan');
  const post = useAction(() =>
    findingRefused(async () => {
      await saveCounts();
      const question = postingQuestion(await call.inventory.getStockOpname(id));
      if (!(await showDialog<boolean>(question))) return;
      const { adjusted } = await call.inventory.postStockOpname(id);
      showMessage(
        adjusted > 0 ? `Stok diubah: ${adjusted} barang disesuaikan` : 'Stok opname selesai, stok sudah sesuai',
      );
    }),
  );
  const openMenu = useAction(async () => {
    if (!(await showSheet<boolean>(menu)) || !(await showDialog<boolean>(cancelQuestion))) return;
    await call.inventory.cancelStockOpname(id);
    typed.change(() => noEdits);
    showMessage('Stok opname dibatalkan');
  });
  return { save, post, openMenu, busy: save.busy || post.busy || openMenu.busy };
}

const menu = <ChoiceSheet title="Menu" choices={[{ answer: true, icon: Block, label: 'Batalkan opname' }]} />;

const cancelQuestion = (
  <ConfirmDialog
    title="Batalkan stok opname?"
    text="Hitungan tidak dipakai dan stok tidak berubah."
    cancelLabel="Kembali"
    confirmLabel="Batalkan opname"
  />
);

function postingQuestion({ outletName, itemCount, countedCount, diffCount, diffValue }: StockOpnameDetail) {
  const value =
    diffValue === null
      ? ''
      : ` (nilai ${diffValue < 0 ? '-' : '+'}${formatRupiah(Math.abs(diffValue))} dengan harga modal rata-rata)`;
  const paragraphs = [
    outletName && `Yang diubah: stok di ${outletName}.`,
    `${countedCount} dari ${itemCount} barang sudah dihitung.`,
    diffCount === 0 ? 'Tidak ada selisih.' : `${diffCount} barang selisih${value}.`,
    countedCount < itemCount && 'Barang yang belum dihitung tidak diubah.',
    'Setelah itu, hitungan ini tidak bisa diubah lagi.',
  ];
  return (
    <ConfirmDialog
      title="Ubah stok sesuai hitungan?"
      text={paragraphs.filter(Boolean).join('\n\n')}
      cancelLabel="Kembali"
      confirmLabel="Ubah stok"
    />
  );
}
