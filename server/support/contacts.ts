import * as v from 'valibot';
import type { DeviceContext } from '../context.ts';
import { readableJson } from '../database/readable-json.ts';
import { Refusal } from '../refusal.ts';
import { contact as contactShape } from '../requests.ts';
import { writeCounted } from '../room.ts';
import { requireRegistered } from '../sync/devices.ts';

/**
 * Keeps the people of a store, each as the device knew them that changed them last. No shop has half a million. An
 * older app sends them also for a shop that only stands on the map: nobody there has agreed to it.
 */
export async function keepContacts(
  { database, device }: DeviceContext,
  { contacts }: { contacts: unknown[] },
): Promise<void> {
  requireRegistered(device);
  const known = contacts.map((contact, index) => {
    const read = v.safeParse(contactShape, contact);
    if (read.success) return read.output;
    throw new Refusal(400, 'VALIDATION_ERROR', `contacts[${index}]`);
  });
  await writeCounted(
    database,
    `INSERT INTO contacts (store_id, kind, id, updated_at, contact)
     SELECT $1, c->>'kind', c->>'localId', c->>'updatedAt', c FROM json_array_elements($2::text::json) c
     WHERE (SELECT count(*) FROM contacts WHERE store_id = $1) < 500000
     ON CONFLICT (store_id, kind, id) DO UPDATE SET updated_at = excluded.updated_at, contact = excluded.contact
       WHERE contacts.updated_at <= excluded.updated_at
     RETURNING octet_length(contact::text) - coalesce((
       SELECT octet_length(contact::text) FROM contacts known
       WHERE known.store_id = $1 AND known.kind = contacts.kind AND known.id = contacts.id
     ), 0) AS bytes`,
    [device.storeId, readableJson(JSON.stringify(known))],
  );
}
