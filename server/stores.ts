import { openDatabase } from './database/open.ts';
import { listStores, removeStore } from './store-list.ts';

/** Lists the stores of this server, or removes those that are named: `npx tsx server/stores.ts remove <id>`. */
const { DATABASE_URL, DATA_FOLDER = 'data' } = process.env;
const database = await openDatabase(DATABASE_URL, DATA_FOLDER);
const [command, ...ids] = process.argv.slice(2);
if (command === 'remove') {
  for (const id of ids) console.log(`${id} ${(await removeStore(database, id)) ? 'is removed' : 'is no store here'}`);
} else {
  console.log('      MB  opened      last heard  store');
  for (const { id, name, bytes, openedAt, heardAt } of await listStores(database)) {
    const days = [openedAt, heardAt ?? 'never'].map((time) => time.slice(0, 10).padEnd(12)).join('');
    console.log(`${(bytes / 1_000_000).toFixed(1).padStart(8)}  ${days}${id}  ${JSON.stringify(name ?? '')}`);
  }
}
process.exit();
