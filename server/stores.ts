import { makeOperatorCode } from './access/join-codes.ts';
import { giveBackRoom } from './database/embedded.ts';
import { openDatabase } from './database/open.ts';
import { readSettings } from './settings.ts';
import { listStores, removeInSteps, removeStore, warnOfFullStores } from './store-list.ts';

/**
 * Lists the stores of this server, removes those that are named (`npx tsx server/stores.ts remove <id>`), or makes a code for an
 * owner who gets in nowhere any more (`let-in <id>`).
 */
const { DATABASE_URL, DATA_FOLDER = 'data' } = process.env;
const database = await openDatabase(DATABASE_URL, DATA_FOLDER);
const [command, ...ids] = process.argv.slice(2);
if (command === 'remove') {
  for (const id of ids) {
    if (!DATABASE_URL) await removeInSteps(database, id);
    console.log(`${id} ${(await removeStore(database, id)) ? 'is removed' : 'is no store here'}`);
  }
  if (!DATABASE_URL) {
    console.log('Giving the room back to the disk. This may take a while: let it finish.');
    const missing = await giveBackRoom(database, DATA_FOLDER);
    if (missing > 0) {
      console.log(
        `That takes ${(missing / 1e9).toFixed(1)} GB of free disk for a while. Postgres keeps the room for new rows.`,
      );
      console.log('If the disk is full, shops can send again once the data folder lies on a larger one.');
    }
  }
} else if (command === 'let-in') {
  for (const id of ids) {
    const made = await makeOperatorCode(database, id);
    console.log(made ? `${id} ${made.code}, for one phone and ten minutes` : `${id} is no store here`);
  }
} else {
  console.log('      MB  opened      last heard  store');
  for (const { id, name, bytes, openedAt, heardAt } of await listStores(database)) {
    const days = [openedAt, heardAt ?? 'never'].map((time) => time.slice(0, 10).padEnd(12)).join('');
    console.log(`${(bytes / 1_000_000).toFixed(1).padStart(8)}  ${days}${id}  ${JSON.stringify(name ?? '')}`);
  }
  await warnOfFullStores(database, readSettings(process.env));
}
process.exit();
