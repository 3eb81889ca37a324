/*
 * Works out what a kind of business would add to a store, given the units and categories that the
 * store has. It writes nothing itself: the plan is plain data for the caller to apply.
 */
import { type BusinessPreset, type NewUnit, toggleableModules } from '../core/config/store-presets.ts';
import { invalidError } from '../core/errors.ts';
import type { SharedOrDeviceSettingKey } from '../core/schema/store.ts';
import { businessPreset, moduleLabels } from './other-trades/business-presets.ts';

/** What a store gets for its kind of business. */
interface PresetPlan {
  businessType: string;
  addUnits: NewUnit[];
  addCategories: string[];
  /**
   * Holds every toggleable module, also those that stay on, so applying it sets each one outright.
   */
  moduleFlags: { key: string; enabled: boolean }[];
  /** For the owner to read: nobody turns them on. */
  suggestedAddons: { key: string; label: string; reason: string }[];
  profile: Pick<BusinessPreset, 'allowNegativeStock' | 'receiptFooter'>;
  /**
   * Both keys are there for every preset. The value is undefined where the preset names no mode
   * for it.
   */
  settings: Partial<Record<SharedOrDeviceSettingKey, unknown>>;
}

/** Adds nothing that the store has by then. */
export function planPreset(
  businessType: string,
  present: { units: readonly Pick<NewUnit, 'code'>[]; categories: readonly string[] },
): PresetPlan {
  // An unknown kind of business is refused before anything is planned, rather than answered with
  // an empty plan.
  const preset = businessPreset(businessType);
  if (!preset) throw invalidError('Jenis usaha tidak dikenal');
  const { modulesOff = [], suggestedAddons = [], tripService, laundryPayment } = preset;
  // Both sides of the comparison go through `plain`, so a stored " PCS " keeps a preset's "pcs"
  // from being added again.
  const unitCodes = new Set(present.units.map(({ code }) => plain(code)));
  const categories = new Set(present.categories.map(plain));
  return {
    businessType,
    addUnits: preset.units.filter(({ code }) => !unitCodes.has(plain(code))),
    addCategories: preset.categories.filter((name) => !categories.has(plain(name))),
    moduleFlags: toggleableModules.map((key) => ({ key, enabled: !modulesOff.includes(key) })),
    suggestedAddons: suggestedAddons.map(({ key, reason }) => ({ key, label: moduleLabels[key] ?? key, reason })),
    profile: { allowNegativeStock: preset.allowNegativeStock, receiptFooter: preset.receiptFooter },
    settings: {
      'laundry.trips': tripService && { mode: tripService, freeFeeMinTotal: null },
      'laundry.payment': laundryPayment && { mode: laundryPayment, revenueAt: 'PICKUP' },
    },
  };
}

const plain = (text: string): string => text.trim().toLowerCase();
