import type { SupervisorApproval } from '../core/approval.ts';
import { forRight } from '../core/door.ts';
import type { RequestContext } from '../core/request-context.ts';
import { changeOrderCustomer, namelessOrders } from './change-customer.ts';
import { changeOrderLines, type OrderLineChanges } from './change-order-lines.ts';
import { changeServiceOrderStatus } from './change-status.ts';
import { loadNewWork, noteWorkDone } from './done-work.ts';
import { showOnPage, trackLinkStatus } from './link-status.ts';
import { receiveDownPayment } from './order-deposit.ts';
import { loadOrderList } from './order-list.ts';
import { acceptOrderTransfer, cancelOrderTransfer, sendOrderTransfer } from './order-transfers.ts';
import { addOrderPhoto, deleteOrderPhoto, fetchOrderPhoto } from './photos/order-photos.ts';
import { fetchPhotoUsage, loadPhotoStorage } from './photos/photo-storage.ts';
import { pickUpUnderClaim } from './pickup/claimed-pickup.ts';
import { loadPickupBill } from './pickup/pickup-bill.ts';
import { noteCustomerTold, sendPickupNotice } from './pickup-notice.ts';
import { prepareTrackLinkMessage } from './track-message.ts';
import { changeVehicleOwner, editVehicle } from './vehicles/change-vehicle.ts';
import { correctPlate } from './vehicles/correct-plate.ts';
import { vehicleServiceHistory } from './vehicles/vehicle-history.ts';
import { searchVehicles } from './vehicles/vehicle-search.ts';

/** What screens ask of this room. */
export const operations = {
  ...forRight('services.operate', {
    acceptOrderTransfer,
    addOrderPhoto,
    cancelOrderTransfer,
    changeOrderCustomer,
    // Nobody is trusted with prices because they say so.
    changeOrderLines: (
      context: RequestContext,
      orderId: string,
      changes: OrderLineChanges,
      approval: SupervisorApproval | null = null,
    ) => changeOrderLines(context, orderId, changes, approval),
    changeServiceOrderStatus: showOnPage(changeServiceOrderStatus),
    changeVehicleOwner,
    correctPlate,
    deleteOrderPhoto,
    editVehicle,
    fetchOrderPhoto,
    loadNewWork,
    loadOrderList,
    loadPickupBill,
    namelessOrders,
    noteCustomerTold,
    noteWorkDone,
    pickUpOrder: pickUpUnderClaim,
    prepareTrackLinkMessage,
    receiveDownPayment,
    searchVehicles,
    sendOrderTransfer,
    sendPickupNotice,
    trackLinkStatus,
    vehicleServiceHistory,
  }),
  ...forRight('services.manage', { fetchPhotoUsage, loadPhotoStorage }),
};
