import { keepDrawerCheckpoints } from '../cash/drawer-checkpoints.ts';
import { correctByOwnRows, drawerCountSums, shiftCountSums } from '../cash/late-cash.ts';
import { ownersCash } from '../cash/owners-cash.ts';
import { promotionUses } from '../catalog/promotion-uses.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { dropDoubledPairs } from '../core/database/pairs.ts';
import { hasTable } from '../core/database/rows.ts';
import { checkSentPhotos } from '../core/photos/photo-housekeeping.ts';
import type { AppServices } from '../core/services.ts';
import { autoMergeCustomers } from '../customers/auto-merge.ts';
import { keepErased } from '../customers/erased-customers.ts';
import { pointsSum } from '../customers/loyalty/points-sum.ts';
import { markPublicProfileDue } from '../directory/publishing/push-state.ts';
import { lateCosts } from '../inventory/late-costs.ts';
import { pulledCosts } from '../inventory/pulled-costs.ts';
import { pulledStock } from '../inventory/pulled-stock.ts';
import { transferStates } from '../inventory/transfer-states.ts';
import { payableSums } from '../purchasing/payable-sums.ts';
import { overpaidDebts } from '../receivables/overpaid-debts.ts';
import { receivableSums } from '../receivables/receivable-sums.ts';
import { saleSums } from '../sales/sale-sums.ts';
import { settleVoidedSales } from '../sales/settle-voided-sales.ts';
import { undoSurplusReturns } from '../sales/surplus-returns.ts';
import { messagesOfOrders } from '../service_orders/messages-of-orders.ts';
import { keepDepositsWithOrders } from '../service_orders/misplaced-deposits.ts';
import { orderSums } from '../service_orders/order-sums.ts';
import { answerForHalves, withdrawOutdatedAnswers } from '../service_orders/outdated-answers.ts';
import { keepOnePayment } from '../service_orders/pickup/paid-once.ts';
import { bringGoodsBack } from '../service_orders/take-goods-along.ts';
import { creditLateMechanics } from '../service_orders/take-on-work.ts';
import { keepVehiclesWithOrders } from '../service_orders/vehicles/vehicles-that-stay.ts';
import { keepAnOwner } from '../staff/keep-an-owner.ts';
import { renewSession } from '../staff/sign-in.ts';
import { registerOrderMessages } from '../sync/order-messages.ts';
import { renewServerToken } from '../sync/server-token.ts';
import { registerStoredSums, type StoredSum } from '../sync/stored-sums.ts';
import { registerSyncHooks, type SyncHook } from '../sync/sync-hooks.ts';
import { dropRemindersOfSold } from '../workshop/sent-reminders.ts';
import { takeBackCancelledVisits } from '../workshop/take-back-visit.ts';
import { photoKinds } from './photo-kinds.ts';

/** Every figure that rows keep of their entries. One that rests on another stands after it. */
const storedSums: readonly StoredSum[] = [
  pulledStock,
  pulledCosts,
  lateCosts,
  transferStates,
  promotionUses,
  receivableSums,
  overpaidDebts,
  ...saleSums,
  orderSums,
  payableSums,
  pointsSum,
  ownersCash,
  drawerCountSums,
  shiftCountSums,
];

/** Whoever rents vehicles out has them without orders, and a laundry orders without them. */
const hasVisits = (database: AppDatabase): boolean =>
  hasTable(database, 'vehicles') && hasTable(database, 'service_orders');

/** What follows from the changes of other devices. */
const syncHooks: readonly SyncHook[] = [
  { beforePush: ({ database }) => correctByOwnRows(database) },
  {
    sendAgain: (database) => {
      checkSentPhotos(database, photoKinds);
      markPublicProfileDue(database);
    },
  },
  {
    // The owner may have taken somebody's rights away, or the whole account.
    afterPull: (services, changed) => {
      if (!changed.has('users') && !changed.has('roles')) return;
      keepAnOwner(services.database);
      renewSession(services);
    },
  },
  {
    afterPull: ({ database }, changed) => {
      if (changed.size > 0) dropDoubledPairs(database);
    },
  },
  { afterPull: ({ database }, changed) => void autoMergeCustomers(database, { full: changed.has('customers') }) },
  {
    afterPull: ({ database }, changed) => {
      if (changed.has('customers') || changed.has('audit_logs')) keepErased(database);
    },
  },
  {
    afterPull: ({ database }, changed) => {
      if (!hasVisits(database)) return;
      if (changed.has('vehicles') || changed.has('service_orders')) keepVehiclesWithOrders(database);
    },
  },
  {
    afterPull: (services, changed) => {
      const { database, session } = services;
      if (!session || changed.size === 0) return;
      const context = { database, session, services };
      if (hasTable(database, 'service_orders')) keepOnePayment(context);
      settleVoidedSales(context);
      undoSurplusReturns(context);
    },
  },
  {
    // Before all is here, the money may be missing that a deposit was, or the sale that has spent it.
    afterPull: ({ database }, _, isWhole) => {
      if (isWhole && hasTable(database, 'service_orders')) keepDepositsWithOrders(database);
    },
  },
  {
    // Before all is here, an answer may only seem outdated, and a vehicle handed over elsewhere.
    afterPull: (services, _, isWhole) => {
      const { database, session } = services;
      if (!isWhole || !hasTable(database, 'service_order_approvals')) return;
      if (session) bringGoodsBack({ database, session, services });
      answerForHalves(database);
      withdrawOutdatedAnswers(database);
    },
  },
  {
    // Before all is here, a line may be missing that names another mechanic.
    afterPull: ({ database }, changed, isWhole) => {
      if (!isWhole || !hasTable(database, 'service_orders')) return;
      const namesMechanics = ['service_orders', 'service_order_lines', 'sale_items'].some((table) =>
        changed.has(table),
      );
      if (namesMechanics) creditLateMechanics(database);
    },
  },
  {
    // Before all is here, the last visit may be missing, or the owner of a vehicle.
    afterPull: ({ database }, _, isWhole) => {
      if (!isWhole || !hasVisits(database)) return;
      takeBackCancelledVisits(database);
      dropRemindersOfSold(database);
    },
  },
  {
    // Late sales have deleted the checkpoints of their days. Whoever opens the drawer next must not add up years.
    afterPull: ({ database }, changed) => {
      if ((changed.get('payments') ?? 0) > 200) keepDrawerCheckpoints(database);
    },
  },
];

/** Makes the device ready to share its store, whether or not it does so yet. */
export function startSync({ serverAccess }: AppServices): void {
  registerStoredSums(storedSums);
  registerSyncHooks(syncHooks);
  registerOrderMessages(messagesOfOrders);
  serverAccess.renewToken = () => renewServerToken(serverAccess);
}
