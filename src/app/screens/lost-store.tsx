import Button from '@mui/material/Button';
import { useQuery } from '@tanstack/react-query';
import { FullPageMessage } from '../../core/screens/full-page-message.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { backupTimeText } from '../../data_io/backup/backup-names.ts';
import { contentText } from '../../data_io/backup/content-text.ts';
import type { LastBackup } from '../../data_io/backup/rescue-store.ts';
import { chooseFile } from '../../platform/browser/choose-file.ts';
import type { StoreConnection } from './store-connection.ts';

interface LostStoreProps {
  connection: StoreConnection;
  /** What has happened to the store. */
  text: string;
}

/** Stands in place of a store whose file is damaged or gone: the way back to work, never a new beginning. */
export function LostStore({ connection, text }: LostStoreProps) {
  const { data: last, isPending } = useQuery({ queryKey: ['lastBackup'], queryFn: connection.findLastBackup });
  const rescue = useAction(connection.rescue);
  const chooseOther = async () => {
    const file = await chooseFile({});
    if (file) await rescue.run(file);
  };
  return (
    <FullPageMessage
      title="Data toko perlu dipulihkan"
      text={`${text}\n\n${isPending ? 'Mencari backup…' : lastText(last)}`}
    >
      {last && (
        <Button variant="contained" disabled={rescue.busy} onClick={() => rescue.run(last.name)}>
          {rescue.busy ? 'Memulihkan…' : 'Pulihkan backup terakhir'}
        </Button>
      )}
      <Button variant={last ? 'text' : 'outlined'} disabled={rescue.busy} onClick={chooseOther}>
        Pulihkan dari file
      </Button>
      <Button disabled={rescue.busy} onClick={() => window.location.reload()}>
        Coba buka lagi
      </Button>
    </FullPageMessage>
  );
}

function lastText(last: LastBackup | null | undefined): string {
  if (!last) return 'Di HP ini tidak ada backup yang bisa dipakai. Pilih file backup dari Google Drive atau WhatsApp.';
  return `Backup terakhir: ${backupTimeText(last.name)}\n${contentText(last)}`;
}
