import { updateWhere } from '../database/rows.ts';
import { addPermission } from '../role-upgrades.ts';
import type { Upgrade } from '../upgrades.ts';

/** In a boarding house, who takes the money also looks after the house. */
export const kosManagerUpgrade: Upgrade = {
  key: 'upgrade_kos_pengelola',
  needsStore: true,
  businessType: 'KOS',
  run: (database) => {
    addPermission(database, 'services.manage', ['CASHIER']);
    addPermission(database, 'reports.view', ['CASHIER']);
    updateWhere(database, 'roles', { name: 'Pengelola' }, "system_role = 'CASHIER'", []);
  },
};
