/*
 * Offers the ways out when the store can't be used: restore the last backup found on the device,
 * restore a chosen file, reload the page, or give the store up after a confirmation. The search
 * for a backup starts on mounting, and its result decides both the text and whether the first
 * button appears. All the work on the store itself is done by the connection that is passed in.
 */
import Button from '@mui/material/Button';
import { useQuery } from '@tanstack/react-query';
import { useNavigator } from 'kovani_mobile_ui';
import { backupTimeText } from '../../data_io/backup/backup-names.ts';
import { contentText } from '../../data_io/backup/content-text.ts';
import type { LastBackup } from '../../data_io/backup/rescue-store.ts';
import { chooseFile } from '../../platform/browser/choose-file.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { FullPageMessage } from '../../screen_pieces/full-page-message.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { StoreConnection } from './store-connection.ts';

interface LostStoreProps {
  connection: StoreConnection;
  /** What has happened to the store. */
  text: string;
}

/** Stands in place of a store whose file is damaged or gone. A backup is the way back to work; who has none begins anew. */
export function LostStore({ connection, text }: LostStoreProps) {
  // The method is passed on its own, so it must work without its object as this. It has to answer
  // null when there is no backup, as useQuery takes undefined for a failure.
  const { data: last, isPending } = useQuery({ queryKey: ['lastBackup'], queryFn: connection.findLastBackup });
  const rescue = useAction(connection.rescue);
  const { showDialog } = useNavigator();
  const giveUp = useAction(connection.giveUpStore);
  // One flag for both actions, so that a restore and giving up the store can't be started on top
  // of each other from these buttons.
  const busy = rescue.busy || giveUp.busy;
  // Its button also waits for isPending to end, so nobody gives the store up before the search for
  // a backup is over.
  const beginAnew = async () => {
    if (await showDialog<boolean>(beginAnewQuestion)) await giveUp.run();
  };
  const chooseOther = async () => {
    // Without a chosen file nothing is restored. The rescue action accepts either a File, as here,
    // or the name of a backup, as from the first button.
    const file = await chooseFile({});
    if (file) await rescue.run(file);
  };
  return (
    <FullPageMessage
      title="Data toko perlu dipulihkan"
      text={`${text}\n\n${isPending ? 'Mencari backup…' : lastText(last)}`}
    >
      {last && (
        <Button variant="contained" disabled={busy} onClick={() => rescue.run(last.name)}>
          {rescue.busy ? 'Memulihkan…' : 'Pulihkan backup terakhir'}
        </Button>
      )}
      <Button variant={last ? 'text' : 'outlined'} disabled={busy} onClick={chooseOther}>
        Pulihkan dari file
      </Button>
      <Button disabled={busy} onClick={() => window.location.reload()}>
        Coba buka lagi
      </Button>
      <Button color="error" disabled={busy || isPending} onClick={beginAnew}>
        Mulai tanpa data lama
      </Button>
    </FullPageMessage>
  );
}

const beginAnewQuestion = (
  <ConfirmDialog
    title="Mulai tanpa data lama?"
    text={`HP ini kembali seperti baru dipasang, tanpa produk, penjualan, dan saldo toko ini. Setelah itu:

• Toko ini tersinkron? Pilih "Gabung ke toko yang sudah ada", dengan kode dari HP lain atau kode darurat di kertas. Datanya diambil lagi dari server.
• Kalau tidak, pilih "Buat toko baru".

File backup toko ini masih ada di menu Backup & ekspor data, sampai diganti backup yang baru.`}
    confirmLabel="Mulai tanpa data lama"
    isDangerous
  />
);

/**
 * Called only after the search has ended. Null and undefined both lead to the advice to pick a
 * file.
 */
function lastText(last: LastBackup | null | undefined): string {
  if (!last) return 'Di HP ini tidak ada backup yang bisa dipakai. Pilih file backup dari Google Drive atau WhatsApp.';
  return `Backup terakhir: ${backupTimeText(last.name)}\n${contentText(last)}`;
}
