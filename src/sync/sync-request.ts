import { askServer, type ServerRequest } from '../core/api-client.ts';
import { AppError, errorText, hasCode } from '../core/errors.ts';
import type { Shape } from '../core/json.ts';
import type { ServerAccess } from '../core/server-access.ts';

const willBeSent =
  'Server sinkronisasi tidak dapat dihubungi. Data tetap tersimpan di perangkat dan akan dikirim saat online.';
const codeTaken = 'Kode perangkat sudah dipakai perangkat lain di usaha ini. Pilih kode lain.';
const notRegistered = 'Perangkat belum terdaftar untuk sinkronisasi. Nonaktifkan lalu aktifkan kembali sinkronisasi.';

/** Asks the server for anything that has to do with the sync. The path begins with "/api/v1/sync/". */
export async function syncRequest<Answer>(
  server: ServerAccess,
  request: ServerRequest,
  shape: Shape<Answer>,
): Promise<Answer> {
  try {
    return await askServer(server, { timeoutSeconds: 30, ...request }, shape);
  } catch (error) {
    if (hasCode(error, 'SERVER_UNREACHABLE')) {
      // A device that doesn't sync yet has nothing that waits to be sent.
      throw new AppError('SYNC_UNREACHABLE', server.cloudSyncActive() ? willBeSent : errorText(error));
    }
    if (hasCode(error, 'DEVICE_CODE_TAKEN'))
      throw new AppError('DEVICE_CODE_TAKEN', codeTaken, undefined, 'deviceCode');
    if (hasCode(error, 'DEVICE_NOT_REGISTERED')) throw new AppError('DEVICE_NOT_REGISTERED', notRegistered);
    throw error;
  }
}
