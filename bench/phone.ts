import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fiveYears } from './past.ts';
import { measureSteps } from './phone-steps.ts';
import { writeStoreFile } from './store-with-past.ts';

/** How many times more of its processor's time a phone takes than this computer. */
const slowness = 4;

/** What a step should cost a phone at most, in seconds. */
const goals: Readonly<Record<string, number>> = {
  'Start to sign-in': 2,
  'PIN to home': 0.6,
  'Open the cashier': 0.3,
  'Open the check-in': 0.3,
  'Open the payment sheet': 0.3,
  'Save a check-in': 0.4,
  'Open its order': 0.3,
  'Workshop report of a month': 0.8,
};
const usualGoal = 0.3;
const backupStepGoal = 0.2;

const sales = Number(process.argv[2] ?? 200_000);
// The steps look for what a smaller store doesn't have, such as parts sold for millions in a month.
if (!(sales >= 50_000)) throw new Error('the store needs at least 50000 sales');
const past = fiveYears(sales);
const folder = mkdtempSync(join(tmpdir(), 'kovani-bench-'));
const storeFile = join(folder, 'store.db');
writeStoreFile(past, storeFile);
const { steps, stepsAgain, backup } = await measureSteps(storeFile, past).finally(() =>
  rmSync(folder, { recursive: true }),
);

const print = (name: string, ...cells: string[]) =>
  console.log(name.padEnd(34) + cells.map((cell) => cell.padStart(12)).join(''));
const onPhone = (ms: number) => (slowness * ms) / 1000;
const printTime = (name: string, ms: number, worst: number, goal?: number, again?: number) => {
  const verdict = goal === undefined ? '' : `${onPhone(ms) <= goal ? '' : 'OVER '}${goal}`;
  const secondTime = again === undefined ? '' : onPhone(again).toFixed(2);
  print(name, ms.toFixed(0), worst.toFixed(0), onPhone(ms).toFixed(2), verdict, secondTime);
};

console.log(`
The built app with ${past.sales.toLocaleString('en')} sales and ${past.orders.toLocaleString('en')} orders: processor time of its screen and its worker,
until a step's result is seen. A phone takes ${slowness} times as much.
`);
print('', 'median, ms', 'worst, ms', 'phone, s', 'goal, s', 'again, s');
for (const [name, { median, worst }] of steps) {
  printTime(name, median, worst, goals[name] ?? usualGoal, stepsAgain.get(name)?.median);
}
printTime('Daily backup: longest step', backup.longestStep, backup.longestStep, backupStepGoal);
printTime('  the whole of it', backup.whole, backup.whole);
print('  its file, MB', (backup.bytes / 1e6).toFixed(0));
