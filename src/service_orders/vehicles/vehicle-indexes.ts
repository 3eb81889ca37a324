import { type TextIndex, textIndexSchema } from '../../core/database/text-index.ts';

/** What people look for a vehicle by. */
export const vehicleTexts: TextIndex = {
  name: 'vehicle_texts',
  table: 'vehicles',
  texts: `SELECT v.rowid AS row, concat_ws(' ', v.plate_key, c.name, v.brand) AS words
    FROM vehicles v LEFT JOIN customers c ON c.id = v.customer_id`,
  sources: {
    vehicles: { columns: ['plate_key', 'customer_id', 'brand'], rows: 'NEW.rowid' },
    customers: { columns: ['name'], rows: 'SELECT rowid FROM vehicles WHERE customer_id = NEW.id' },
  },
};

/** Let a workshop with 20,000 vehicles find one while its plate is typed, and count those that are due on its home menu. */
export const vehicleIndexes = `
  CREATE INDEX IF NOT EXISTS vehicles_due_idx ON vehicles (next_service_date, next_service_km, odometer, id) WHERE deleted_at IS NULL;
  ${textIndexSchema(vehicleTexts)}
`;
