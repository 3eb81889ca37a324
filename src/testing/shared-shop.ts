import { backUpStore } from '../../server/testing/lost-store.ts';
import { writeSetting } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { dailyWork } from './daily-work.ts';
import { oneOf } from './seeded-random.ts';
import { ShopBook } from './shop-book.ts';
import { type Device, SyncedDevices } from './synced-devices.ts';
import { addGoods, addService } from './test-products.ts';
import { workAs } from './test-staff.ts';
import { startRestored, type TestStore } from './test-store.ts';

const day = 86_400_000;

/** Work that waits until the phone has synced. */
const hearsOthersFirst = [
  ...['mergeCustomers', 'countDrawer', 'openShift', 'closeShift', 'closeForCashier'],
  ...['spendMoney', 'voidExpense', 'voidCommission', 'payDebt', 'buyGoods', 'paySupplier'],
];

/** Some goods and a service, with which a new workshop can begin its day. */
export function fillShelves(store: TestStore): void {
  writeSetting(store.database, 'loyalty', { enabled: true, earnPerRupiah: 1000 });
  for (const name of ['Oli', 'Busi', 'Ban']) {
    addGoods(store, { name, sellPrice: 20_000, costPrice: 9000, initialStockMilli: 10_000 });
  }
  // Bought next door, and noted later.
  addGoods(store, { name: 'Relay', sellPrice: 20_000 });
  addService(store, 'Ganti oli', 30_000);
}

/** The days of a shop whose phones share a store: people work, phones meet now and then, and much goes wrong. */
export class SharedShop {
  readonly devices = new SyncedDevices();
  readonly book = new ShopBook();
  private owner = '';
  /** Few things, so that people on all phones do them to the same documents. */
  private readonly habits: typeof dailyWork;
  /** Take a phone, and the server, back to how they were. */
  private restorePhone: (() => Promise<void>) | null = null;
  private restoreServer: (() => Promise<void>) | null = null;

  constructor(private readonly random: (limit: number) => number) {
    const always = ['takeVehicleIn', 'sellForCash'];
    this.habits = dailyWork.filter(({ name }) => always.includes(name) || random(4) === 0);
  }

  async open(): Promise<void> {
    const first = await this.devices.begin();
    this.owner = first.store.context.session.userId;
    this.book.watch(first);
    await this.devices.on(first, fillShelves);
    // On the first day everything is done, so that there is something of each kind.
    for (const work of [...dailyWork, ...dailyWork]) await this.devices.on(first, (store) => work(store, this.random));
    workAs(first.store, this.owner);
    this.book.note(first, 'opens the shop');
    await this.sync(first);
    await this.join();
    await this.join();
  }

  async join(): Promise<void> {
    this.book.watch(await this.devices.join(this.wrongClock()));
  }

  /** Whatever comes next, on any phone. */
  async goOn(): Promise<void> {
    this.book.step++;
    const device = oneOf(this.random, this.devices.all);
    const chance = this.random(50);
    const trouble = this.troubles[chance];
    if (trouble) await trouble.call(this, device);
    else if (chance < 15) await this.syncOnBadLine(device);
    else await this.work(device, this.habits);
  }

  /** Everybody is in reach again, until all know everything. */
  async meet(): Promise<void> {
    for (const device of this.devices.all) {
      device.isOnline = true;
      await this.sync(device);
    }
    await this.devices.meet();
    for (const device of this.devices.all) this.book.note(device, 'meets the others');
  }

  /** Who can't do one thing does another. */
  private async work(device: Device, possible: typeof dailyWork): Promise<void> {
    for (let tries = 0; tries < 5; tries++) {
      const doSomething = oneOf(this.random, possible);
      const result = await this.devices.on(device, (store) => doSomething(store, this.random));
      this.book.note(device, doSomething.name);
      if (result !== null) return;
    }
  }

  private async sync(device: Device): Promise<void> {
    const noteSuccess = this.book.beginExchange(device);
    const status = await this.devices.sync(device);
    if (status?.lastError === null) noteSuccess();
    this.book.note(device, 'sync');
    // It came after the backup to which the server went back.
    if (status?.lastError?.code === 'UNAUTHENTICATED') await this.comeBack(device);
  }

  private async syncOnBadLine(device: Device): Promise<void> {
    this.devices.mostRows = oneOf(this.random, [20, 500]);
    this.devices.disturb = async () => {
      // People go on working while the phone waits for its answer.
      if (this.random(6) === 0) {
        device.isOnline = false;
        await this.work(
          device,
          this.habits.filter(({ name }) => !hearsOthersFirst.includes(name)),
        );
        device.isOnline = true;
      }
      if (this.random(20) === 0) throw new Error('lost on the way');
      return this.random(10) === 0 && 'twice';
    };
    await this.sync(device);
    this.devices.disturb = () => undefined;
    this.devices.mostRows = 500;
  }

  private readonly wrongClock = (): number => this.random(1_200_000) - 600_000;

  private readonly troubles: readonly ((device: Device) => unknown)[] = [
    function loseConnection(device) {
      device.isOnline = !device.isOnline;
    },
    this.setClockWrong,
    this.letNightFall,
    this.backUpPhone,
    () => this.restorePhone?.(),
    this.backUpServer,
    () => this.restoreServer?.(),
  ];

  private setClockWrong(device: Device): void {
    const [ahead, behind] = [this.wrongClock(), this.wrongClock()];
    device.aheadMs = oneOf(this.random, [ahead, behind, day, -day, 365 * day, -365 * day]);
    this.book.tell(`the clock of ${device.name} is ${Math.round(device.aheadMs / 60_000)} minutes ahead`);
  }

  private letNightFall(): void {
    this.devices.time += (6 + this.random(12)) * 3_600_000;
    this.book.tell('night falls');
  }

  private async backUpPhone(device: Device): Promise<void> {
    const backup = await this.devices.on(device, ({ call }) => call.dataIo.makeBackup());
    const forget = this.book.noteBackup(device);
    this.restorePhone = async () => {
      this.restorePhone = null;
      workAs(device.store, this.owner);
      await this.devices.on(device, ({ call }) => call.dataIo.restoreBackup(String(backup), null));
      this.devices.goOnWith(device, startRestored(device.store));
      forget();
      this.book.watch(device);
      this.book.tell(`${device.name} goes back to a backup`);
    };
  }

  private async backUpServer(): Promise<void> {
    const [first] = this.devices.all as [Device];
    const goBack = await backUpStore(String(loadSyncSettings(first.store.database).storeId));
    const forget = this.book.noteServerBackup();
    this.restoreServer = async () => {
      await goBack();
      forget();
      this.book.tell('the server goes back to a backup');
      if (this.random(4) === 0) await this.restorePhone?.();
    };
  }

  /** With a code from the first phone, which every backup knows. */
  private async comeBack(device: Device): Promise<void> {
    this.book.noteUnknown(device);
    const [first] = this.devices.all as [Device];
    first.isOnline = true;
    device.isOnline = true;
    for (const { store } of [first, device]) workAs(store, this.owner);
    const invitation = await this.devices.on(first, ({ call }) => call.sync.makeJoinCode(false));
    await this.devices.on(device, ({ call }) => call.sync.comeBackByCode(String(invitation?.code)));
    await this.devices.on(device, ({ call }) => call.sync.enableSync(device.name, true));
    this.book.tell(`${device.name} comes back`);
  }
}
