import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { approveEstimate } from './approve-estimate.ts';
import { setAutoReminder } from './auto-reminder.ts';
import { cancelWorkshopOrder, requestOrderCancel } from './cancel-order.ts';
import { changeWorkshopDetails } from './change-details.ts';
import { approvalLinkStatus, prepareEstimateSending } from './estimates/estimate-sending.ts';
import { hearCustomerFirst } from './estimates/hear-customer-first.ts';
import { recordLineDecisions } from './estimates/line-decisions.ts';
import { newestLinkAnswer, newLinkApprovalNotices } from './estimates/link-answers.ts';
import {
  addInspectionPhoto,
  findingsToEstimate,
  loadInspection,
  saveInspectionGrades,
} from './inspection/vehicle-inspection.ts';
import { loadIntakeDone } from './intake-done.ts';
import { loadIntakeStart } from './intake-start.ts';
import { groupOrdersByBay, loadMyBoard, loadWorkshopBoard } from './job-board.ts';
import { loadJobCard } from './job-card.ts';
import { setKeepPhotos } from './keep-photos.ts';
import { loadKeyTag } from './key-tag.ts';
import {
  createPartFromOrder,
  expandServicePackage,
  linesForVehicle,
  loadLinePicker,
  miscLineVariant,
} from './line-picker.ts';
import { unfinishedWorkOf, workshopMechanics } from './mechanics.ts';
import { setOrderBay } from './order-bay.ts';
import { loadServiceOrder } from './order-view.ts';
import { missingParts } from './parts/missing-parts.ts';
import { loadPartOrderStart } from './parts/part-order-start.ts';
import {
  markPartsFitted,
  markSpecialPartArrived,
  orderSpecialPart,
  queuePartArrivedNotice,
} from './parts/special-parts.ts';
import { supplierOrderMessage, waitingSpecialOrderLines } from './parts/supplier-orders.ts';
import { lookUpPlate } from './plate-lookup.ts';
import { priceFinding, recordFinding } from './record-finding.ts';
import { requestPartsForOrder } from './request-parts.ts';
import { saveNextService } from './save-next-service.ts';
import { noteReminderSent, sendServiceReminder } from './send-reminder.ts';
import { loadServiceReceipt } from './service-receipt.ts';
import { dueServiceReminders } from './service-reminders.ts';
import { setUpWorkshop } from './set-up-workshop.ts';
import { loadWorkshopSettings } from './settings-page.ts';
import { splitLine } from './split-line.ts';
import { loadStampCard, saveStampCard } from './stamp-card-settings.ts';
import { postVehicleIntake } from './vehicle-intake.ts';
import { lastOdometer } from './vehicle-odometer.ts';
import { claimableLines } from './warranty/claimable-lines.ts';
import { createProductClaim, createWarrantyClaim } from './warranty/create-claim.ts';
import { loadWorkOrder } from './work-order.ts';
import { countDueVehicles, loadWorkshopHome } from './workshop-home.ts';
import { setWorkshopMode } from './workshop-mode.ts';

/** What screens ask of this room. */
export const operations = {
  ...forAnybody({ setUpWorkshop }),
  ...forSignedIn({ countDueVehicles, loadWorkshopHome, loadWorkshopSettings }),
  ...forRight('services.operate', {
    addInspectionPhoto,
    approvalLinkStatus,
    approveEstimate: hearCustomerFirst(approveEstimate),
    cancelWorkshopOrder,
    changeWorkshopDetails,
    claimableLines,
    createProductClaim,
    createWarrantyClaim,
    dueServiceReminders,
    findingsToEstimate,
    groupOrdersByBay,
    lastOdometer,
    loadInspection,
    loadIntakeDone,
    loadIntakeStart,
    loadJobCard,
    loadKeyTag,
    loadMyBoard,
    loadPartOrderStart,
    loadServiceOrder,
    loadWorkOrder,
    loadWorkshopBoard,
    lookUpPlate,
    markPartsFitted,
    markSpecialPartArrived,
    miscLineVariant,
    missingParts,
    newLinkApprovalNotices,
    newestLinkAnswer,
    noteReminderSent,
    orderSpecialPart,
    postVehicleIntake,
    prepareEstimateSending,
    priceFinding,
    queuePartArrivedNotice,
    recordFinding,
    recordLineDecisions: hearCustomerFirst(recordLineDecisions),
    requestOrderCancel,
    requestPartsForOrder,
    saveInspectionGrades,
    saveNextService,
    sendServiceReminder,
    setOrderBay,
    splitLine,
    workshopMechanics,
  }),
  ...forRight('sales.checkout', { loadServiceReceipt, supplierOrderMessage, waitingSpecialOrderLines }),
  ...forRight('catalog.view', {
    createPartFromOrder,
    expandServicePackage,
    linesForVehicle,
    loadLinePicker,
  }),
  ...forRight('users.manage', { unfinishedWorkOf }),
  ...forRight('services.manage', {
    loadStampCard,
    saveStampCard,
    saveWorkshopSettings,
    setAutoReminder,
    setKeepPhotos,
    setWorkshopMode,
  }),
};
