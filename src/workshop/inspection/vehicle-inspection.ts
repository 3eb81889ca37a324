import { findRow, insertRow, updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError } from '../../core/errors.ts';
import { stableTextId } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { trimOrNull } from '../../core/texts.ts';
import { nowIso } from '../../core/time.ts';
import { changeOrderLines } from '../../service_orders/change-order-lines.ts';
import { isChangeableOrder } from '../../service_orders/order-guards.ts';
import { addServiceOrderEvent, getServiceOrderRow, serviceOrderLines } from '../../service_orders/order-records.ts';
import { addOrderPhoto } from '../../service_orders/photos/order-photos.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { findingLine } from '../record-finding.ts';
import { requireWorkshopOrder } from '../workshop-order.ts';
import { checkRowId, type InspectionCheck, serviceOrderChecks } from './inspection-checks.ts';
import {
  findingLineDescription,
  type InspectionGrade,
  inspectionGrades,
  inspectionSummary,
  isFinding,
} from './inspection-grades.ts';
import { type InspectionTemplate, inspectionTemplateOf, inspectionTemplatePoints } from './inspection-points.ts';

export interface InspectionView {
  template: InspectionTemplate;
  /** Empty while nothing was graded. */
  summary: string;
  points: InspectionPointState[];
  isChangeable: boolean;
}

export interface InspectionPointState {
  key: string;
  label: string;
  grade: string | null;
  note: string | null;
  photoCount: number;
  /** The customer is asked about it already. */
  isProposed: boolean;
}

export function loadInspection(context: RequestContext, orderId: string): InspectionView {
  const { database } = context;
  const order = getServiceOrderRow(database, orderId);
  const checks = serviceOrderChecks(database, orderId);
  const template = inspectionTemplateOf(order, checks, workshopSettings(database).mode);
  const photos = database.selectAll<{ checkId: string | null }>(
    'SELECT check_id AS checkId FROM service_order_photos WHERE order_id = ? AND deleted_at IS NULL',
    [orderId],
  );
  const lineIds = new Set(serviceOrderLines(database, orderId).map(({ id }) => id));
  return {
    template,
    summary: inspectionSummary(checks),
    points: inspectionTemplatePoints(template).map(({ key, label }) => {
      const id = checkRowId(orderId, key);
      const check = checks.find((graded) => graded.id === id);
      return {
        key,
        label,
        grade: check?.grade ?? null,
        note: check?.note ?? null,
        photoCount: photos.filter(({ checkId }) => checkId === id).length,
        isProposed: lineIds.has(check?.line_id ?? ''),
      };
    }),
    isChangeable: isChangeableOrder(context, order),
  };
}

export interface InspectionGradeEntry {
  pointKey: string;
  grade: InspectionGrade;
  note: string | null;
}

export function saveInspectionGrades(
  context: RequestContext,
  orderId: string,
  entries: readonly InspectionGradeEntry[],
): void {
  if (entries.length === 0) throw invalidError('Nilai minimal satu titik');
  const { database, session } = context;
  runInTransaction(database, () => {
    const order = requireWorkshopOrder(context, orderId);
    const template = inspectionTemplateOf(
      order,
      serviceOrderChecks(database, orderId),
      workshopSettings(database).mode,
    );
    const points = inspectionTemplatePoints(template);
    const at = nowIso();
    for (const { pointKey, grade, note: typedNote } of entries) {
      const point = points.find(({ key }) => key === pointKey);
      if (!point) throw invalidError(`Titik inspeksi tidak dikenal: ${pointKey}`);
      if (!Object.hasOwn(inspectionGrades, grade)) throw invalidError('Nilai inspeksi tidak valid');
      const note = trimOrNull(typedNote);
      if ((note?.length ?? 0) > 300) throw invalidError('Catatan maksimal 300 karakter', 'note');
      const id = checkRowId(orderId, pointKey);
      const graded = { template, grade, note, user_id: session.userId, at };
      const known = findRow(database, 'service_order_checks', id);
      if (!known) {
        const place = { id, order_id: orderId, point_key: pointKey, label: point.label };
        insertRow(database, 'service_order_checks', { ...place, ...graded, created_at: at, updated_at: at });
      } else if (known.deleted_at !== null || known.grade !== grade || known.note !== note) {
        const change = { ...graded, deleted_at: null };
        updateWhere(database, 'service_order_checks', change, 'id = ?', [id]);
      }
    }
    const summary = inspectionSummary(serviceOrderChecks(database, orderId));
    addServiceOrderEvent(context, orderId, { at, note: `Inspeksi: ${summary}` });
  });
}

/** A picture says more than the grade of its point, and may come before it. */
export async function addInspectionPhoto(
  context: RequestContext,
  orderId: string,
  pointKey: string,
  photo: Uint8Array,
): Promise<void> {
  const note = loadInspection(context, orderId).points.find(({ key }) => key === pointKey)?.label;
  await addOrderPhoto(context, orderId, photo, { stage: 'CHECK', checkId: checkRowId(orderId, pointKey), note });
}

/**
 * Proposes to the customer what was found, for the cashier to price. What was taken off the estimate since is proposed
 * again. Gives how many there are.
 */
export function findingsToEstimate(context: RequestContext, orderId: string): number {
  const { database } = context;
  return runInTransaction(database, () => {
    requireWorkshopOrder(context, orderId);
    const lineIds = new Set(serviceOrderLines(database, orderId).map(({ id }) => id));
    const findings = serviceOrderChecks(database, orderId)
      .filter((check) => isFinding(check.grade) && !lineIds.has(check.line_id ?? '') && !lineIds.has(nextLineId(check)))
      .sort((a, b) => placeInRound(a) - placeInRound(b));
    if (findings.length === 0) return 0;
    const add = findings.map((finding) => ({
      ...findingLine(context, findingLineDescription(finding.label, finding.grade, finding.note)),
      id: nextLineId(finding),
    }));
    const newIds = changeOrderLines(context, orderId, { add });
    for (const [index, finding] of findings.entries()) {
      const proposed = { line_id: newIds[index] };
      updateWhere(database, 'service_order_checks', proposed, 'id = ?', [finding.id]);
    }
    return findings.length;
  });
}

/**
 * Two phones may propose the same finding: the customer is asked about it once. The first digits keep the lines of one
 * moment in the order of the round.
 */
function nextLineId(check: InspectionCheck): string {
  const place = (placeInRound(check) + 1).toString(16).padStart(2, '0');
  return place + stableTextId(`finding|${check.id}|${check.line_id ?? ''}`).slice(2);
}

const placeInRound = ({ template, point_key }: InspectionCheck): number =>
  inspectionTemplatePoints(template === 'CAR' ? 'CAR' : 'MOTOR').findIndex(({ key }) => key === point_key);
