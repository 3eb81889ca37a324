import type { RequestContext } from '../core/request-context.ts';
import { plateKey } from '../service_orders/vehicles/plates.ts';
import { type VehicleHistory, vehicleServiceHistory } from '../service_orders/vehicles/vehicle-history.ts';
import { findVehicleByPlate, type Vehicle } from '../service_orders/vehicles/vehicle-records.ts';
import { type FoundVehicle, suggestVehicles } from '../service_orders/vehicles/vehicle-search.ts';
import { type VehicleStampCard, vehicleStampCard } from './stamp-card.ts';
import { type VehicleWorkshopHistory, vehicleWorkshopHistory } from './vehicle-workshop-history.ts';

/** A vehicle that was here before. */
export interface KnownVehicle {
  vehicle: Vehicle;
  recent: VehicleHistory;
  history: VehicleWorkshopHistory;
  stampCard: VehicleStampCard;
}

export interface PlateLookup {
  /** The text that was looked up: somebody may have typed on meanwhile. */
  plate: string;
  known: KnownVehicle | null;
  /** Whose plates are like what has been typed so far. */
  suggestions: FoundVehicle[];
}

/** Finds out, letter by letter, which vehicle stands at the gate. */
export function lookUpPlate(context: RequestContext, plate: string): PlateLookup {
  const { database } = context;
  const vehicle = findVehicleByPlate(database, plate);
  if (!vehicle) {
    const isSearched = plateKey(plate).length >= 2;
    return {
      plate,
      known: null,
      suggestions: isSearched ? suggestVehicles(context, plate, 5) : [],
    };
  }
  const known: KnownVehicle = {
    vehicle,
    recent: vehicleServiceHistory(context, vehicle.id, 5),
    history: vehicleWorkshopHistory(database, vehicle),
    stampCard: vehicleStampCard(database, vehicle.id),
  };
  return { plate, known, suggestions: [] };
}
