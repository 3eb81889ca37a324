/*
 * Builds the first contents of an empty database in one go: profile, default outlet, roles, owner,
 * units, categories, cash accounts, module flags and settings. Input is checked and the trade's
 * plan worked out before the transaction opens. Inside it, rows are written in an order in which
 * ids are known before they are used, so the roles come before the owner. Values come from the
 * plan of the chosen trade where there is one, and from the general new-store preset otherwise.
 * The call works once per database: a second one is refused as soon as a business profile exists.
 */
import { validateOptionalPhone, validatePinFormat, validateUsername } from '../core/account-checks.ts';
import { writeAuditLog } from '../core/audit.ts';
import { allPermissions, fixedRoleIds, rolePresets, type SystemRole } from '../core/config/roles.ts';
import { newStore, toggleableModules } from '../core/config/store-presets.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, validationError } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import { uuidV7 } from '../core/ids.ts';
import { markRolesCurrent } from '../core/role-upgrades.ts';
import type { SharedOrDeviceSettingKey } from '../core/schema/store.ts';
import { hasBusinessProfile, hasSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { businessPreset } from './other-trades/business-presets.ts';
import { planPreset } from './preset-plan.ts';

export interface NewStore {
  name: string;
  address: string | null;
  phone: string | null;
  /** That of this build when missing. */
  businessType?: string;
}

export interface NewOwner {
  name: string;
  phone: string | null;
  username: string;
  pin: string;
}

/** A phone may bring another zone from abroad, by which no shop here goes. */
const indonesianZones = ['Asia/Jakarta', 'Asia/Pontianak', 'Asia/Makassar', 'Asia/Jayapura'];

/**
 * Turns an empty database into a working store and gives the owner's user id. The PIN comes with its hash, which
 * takes too long to be made inside the transaction.
 */
export function createStore(database: AppDatabase, store: NewStore, owner: NewOwner, pinHash: string): string {
  // Trimmed before the check, so a name of spaces alone is refused like an empty one.
  const name = store.name.trim();
  const ownerName = owner.name.trim();
  if (name === '') throw validationError('Nama usaha wajib diisi');
  if (ownerName === '') throw validationError('Nama pemilik wajib diisi');
  const username = validateUsername(owner.username);
  validatePinFormat(owner.pin);
  const ownerPhone = validateOptionalPhone(owner.phone);
  // The default steps in only when the field is undefined; an empty string would be taken as it
  // is.
  const { businessType = appIdentity.businessType } = store;
  // A trade without a preset leaves this falsy, and each use below falls back through "plan?." to
  // the general values.
  const plan = businessPreset(businessType) && planPreset(businessType, newStore);

  return runInTransaction(database, () => {
    // Checked in the same transaction as the inserts, so that no profile can come in between the
    // check and the writing.
    if (hasBusinessProfile(database)) throw new AppError('ALREADY_SETUP', 'Aplikasi sudah dikonfigurasi');
    // Taken once, so that all rows of the setup carry the same moment.
    const now = nowIso();
    const stamps = { created_at: now, updated_at: now };
    // Only a zone from the list above is kept. A phone set to Asia/Singapore matches none, so find
    // gives undefined and no zone is handed on.
    const phoneZone = new Intl.DateTimeFormat().resolvedOptions().timeZone;
    const profile = {
      name,
      address: store.address,
      phone: store.phone,
      businessType,
      taxRateBps: 0,
      taxInclusive: true,
      receiptFooter: null,
    };
    insertRow(database, 'business_profile', {
      id: uuidV7(),
      name,
      address: store.address,
      phone: store.phone,
      timezone: indonesianZones.find((zone) => zone === phoneZone),
      business_type: profile.businessType,
      tax_rate_bps: profile.taxRateBps,
      tax_inclusive: profile.taxInclusive,
      receipt_footer: plan?.profile.receiptFooter ?? newStore.receiptFooter,
      allow_negative_stock: plan?.profile.allowNegativeStock,
      ...stamps,
    });
    insertRow(database, 'locations', {
      id: uuidV7(),
      name: newStore.locationName,
      type: 'STORE',
      is_default: true,
      ...stamps,
    });
    // Must come before the owner's row, which points to the role by this id.
    const ownerRoleId = insertRoles(database, stamps);
    const ownerId = uuidV7();
    insertRow(database, 'users', {
      id: ownerId,
      name: ownerName,
      username,
      pin_hash: pinHash,
      role_id: ownerRoleId,
      phone: ownerPhone,
      ...stamps,
    });
    // The plan's units and categories are added to the general ones, they don't replace them.
    for (const unit of [...newStore.units, ...(plan?.addUnits ?? [])]) {
      insertRow(database, 'units', { id: uuidV7(), ...unit, ...stamps });
    }
    for (const name of [...newStore.categories, ...(plan?.addCategories ?? [])]) {
      insertRow(database, 'categories', { id: uuidV7(), name, ...stamps });
    }
    for (const account of newStore.cashAccounts) {
      insertRow(database, 'cash_accounts', { id: uuidV7(), ...account, is_default: true, ...stamps });
    }
    // Here the plan's flags do replace the default. Only without a plan is each toggleable module
    // switched on; a plan with an empty list would insert no flags at all.
    for (const flag of plan?.moduleFlags ?? toggleableModules.map((key) => ({ key, enabled: true }))) {
      insertRow(database, 'module_flags', { ...flag, updated_at: now });
    }
    const settings = Object.entries(plan?.settings ?? {}) as [SharedOrDeviceSettingKey, unknown][];
    for (const [key, value] of settings) {
      // A falsy value (false, 0, an empty string) is not written, and a setting that is already
      // there keeps its value.
      if (value && !hasSetting(database, key)) writeSetting(database, key, value, now);
    }
    writeSetting(database, 'permissions.known', allPermissions, now);
    writeAuditLog(database, ownerId, 'SETUP_INITIALIZE', 'business_profile', { after: profile });
    return ownerId;
  });
}

/** Makes the built-in roles and gives the id of the owner's. */
function insertRoles(database: AppDatabase, stamps: { created_at: string; updated_at: string }): string {
  const roleIds = new Map<string, string>();
  for (const [key, { label, permissions }] of Object.entries(rolePresets)) {
    // Roles listed in fixedRoleIds get the same id in each store; the others get a fresh one.
    const id = fixedRoleIds[key as SystemRole] ?? uuidV7();
    roleIds.set(key, id);
    insertRow(database, 'roles', {
      id,
      name: label,
      system_role: key,
      position: key,
      permissions_json: JSON.stringify(permissions),
      ...stamps,
    });
  }
  markRolesCurrent(database);
  // The cast rests on rolePresets having the key OWNER. Without it the owner would be inserted
  // with an undefined role.
  return roleIds.get('OWNER') as string;
}
