import { call } from '../../screen_pieces/call.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import type { ServiceOrderView } from '../order-view.ts';

/** For a dialog about an order: a colleague may change it while somebody types. */
export const useNewestOrder = (order: ServiceOrderView): ServiceOrderView =>
  useReadOrRefusal(call.workshop.loadServiceOrder, order.id).answer ?? order;
