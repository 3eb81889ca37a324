import type { WorkshopMode } from '../core/identity.ts';
import type { RequestContext } from '../core/request-context.ts';
import { loadMobilePrinterSettings } from '../printing/printer-service.ts';
import { workshopBays, workshopSettings } from '../store/workshop-settings.ts';
import { type AssignableStaff, workshopMechanics } from './mechanics.ts';

/** What the form of a vehicle that comes in offers. */
export interface IntakeStart {
  mode: WorkshopMode;
  approveInStore: boolean;
  /** The lifts. */
  bays: string[];
  mechanics: AssignableStaff[];
  /** The work order is printed without being asked for. */
  printsWorkOrder: boolean;
}

export function loadIntakeStart(context: RequestContext): IntakeStart {
  const settings = workshopSettings(context.database);
  const { mode, approveInStore } = settings;
  return {
    mode,
    approveInStore,
    bays: workshopBays(settings),
    mechanics: workshopMechanics(context),
    printsWorkOrder: loadMobilePrinterSettings(context).autoPrintTicket,
  };
}
