import type { InstallResult } from './app-installer.ts';
import { signerWarningText } from './decision.ts';

/** By the numbers of Android's installer. */
const failures = new Map([
  [-2, 'File pembaruan rusak. Tekan "Unduh ulang" lalu coba lagi.'],
  [-103, 'File pembaruan rusak. Tekan "Unduh ulang" lalu coba lagi.'],
  [-25, 'Versi di file ini lebih lama dari aplikasi yang terpasang, jadi tidak bisa dipasang.'],
  [-7, signerWarningText],
  [-4, 'Memori HP penuh. Hapus beberapa foto/video atau aplikasi lain, lalu coba lagi.'],
]);

/** To install such a file again would fail again. */
export const isBrokenFile = ({ status, code }: InstallResult): boolean =>
  status === 'failed' && (code === -2 || code === -103);

/** What the user reads once the installer has finished. */
export function resultText({ status, code }: InstallResult): { info: string | null; error: string | null } {
  if (status === 'ok') return { info: 'Pembaruan terpasang.', error: null };
  if (status === 'cancelled') {
    return { info: 'Pemasangan dibatalkan. Tekan "Pasang" untuk mencoba lagi.', error: null };
  }
  const reason = code === 0 ? '' : ` (kode ${code})`;
  const unknown = `Pembaruan gagal dipasang${reason}. Coba lagi, atau hubungi penjual bila terus gagal.`;
  return { info: null, error: failures.get(code) ?? unknown };
}
