/*
 * Runs the contact push against a scripted server and looks at the names in each page. The tests
 * cover which rows are sent, how the cursor moves on between runs, what a refusal does, where a
 * run stops and which position staff are given. The state that one run saves is what the next
 * starts from, so several tests push more than once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { Contact, ContactsRequest } from '../core/server-api/support.ts';
import { writeSetting } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addOutlet, addStaff, roleIdOf } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { loadContactsPushState, pushContacts } from './push-contacts.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  writeSetting(store.database, 'server.access', { token: 'secret' });
  // A push returns without a request unless sync is active, so the tests need this besides the
  // token.
  syncAs(store, 'H1');
});

/** Lets the server refuse some pages with a message, and gives the names in each page that it was sent. */
function serve(refuse: (names: (string | null)[]) => string | null = () => null): (string | null)[][] {
  const pages: (string | null)[][] = [];
  store.server.answer = async (_, { body }) => {
    // Only names are kept, in the order of the page, so a place in this list is also the index
    // that the server uses in a refusal.
    const names = (JSON.parse(String(body)) as ContactsRequest).contacts.map(({ name }) => name);
    pages.push(names);
    const message = refuse(names);
    return message === null ? Response.json({}) : Response.json({ code: 'VALIDATION_ERROR', message }, { status: 400 });
  };
  return pages;
}

test('each run sends what has changed since the last, and nobody whom the server needn’t know', async () => {
  const { services, database } = store;
  const pages = serve();
  addCustomer(store, 'Budi');
  addCustomer(store, 'Kasbon', { flags_json: '{"staffKasbon":{}}' });
  await pushContacts(services);
  await pushContacts(services);
  // The second run finds no row after its cursors and sends no page at all. Kasbon is left out
  // because of the debt flag.
  expect(pages).toEqual([['Ani', 'Budi']]);
  // The far date puts both rows after the cursor. The walk-in customer is read again too, but
  // yields no contact.
  database.execute("UPDATE customers SET updated_at = '2999-01-01T00:00:00.000Z' WHERE name IN ('Budi', ?)", [
    walkInCustomer.name,
  ]);
  await pushContacts(services);
  expect(pages.slice(1)).toEqual([['Budi']]);
});

test('a shop that doesn’t share its data keeps its people to itself, though the map has given it a token', async () => {
  const pages = serve();
  // The token stays stored, so it is the switch alone that stops the push.
  updateSyncSettings(store.database, { enabled: false });
  await pushContacts(store.services);
  expect(pages).toEqual([]);
});

test('a new name reaches the server, though somebody else came in between', async () => {
  const pages = serve();
  vi.setSystemTime('2026-03-01T03:00:00Z');
  const joko = addStaff(store, 'Joko', 'CASHIER');
  vi.setSystemTime('2026-03-05T03:00:00Z');
  addStaff(store, 'Sari', 'CASHIER');
  // This moves the staff cursor past Joko's row of 1 March.
  await pushContacts(store.services);
  const { values } = await store.call.staff.loadStaffFormState(joko);
  const roleId = roleIdOf(store, 'CASHIER');
  // The edit has to give Joko a newer updated_at. With the old one his row would stay behind the
  // cursor and the new name would never be sent.
  vi.setSystemTime('2026-03-05T04:00:00Z');
  await store.call.staff.updateStaff(joko, { ...values, roleId, name: 'Joko S', newPin: null });
  await pushContacts(store.services);
  expect(pages.at(-1)).toEqual(['Joko S']);
});

test('a contact that the server refuses by name is left out, the others arrive', async () => {
  for (const name of ['Budi', 'Citra', 'Dedi']) addCustomer(store, name);
  // In the first page Citra stands at index 2, so the message is contacts[2].phone. The page is
  // sent again without that contact in the same run.
  const pages = serve((names) => (names.includes('Citra') ? `contacts[${names.indexOf('Citra')}].phone` : null));
  await pushContacts(store.services);
  expect(pages).toEqual([
    ['Ani', 'Budi', 'Citra', 'Dedi'],
    ['Ani', 'Budi', 'Dedi'],
  ]);
  // A refusal by name doesn't count as a failure of the page.
  expect(loadContactsPushState(store.database)).toMatchObject({ lastError: null, failures: 0 });
});

test('a page that is refused without a reason is passed over at the third time', async () => {
  const { services, database } = store;
  // This message names no index, so the whole page counts as refused.
  const pages = serve(() => 'unclear');
  const errors: (string | null)[] = [];
  for (let run = 0; run < 4; run++) {
    await pushContacts(services);
    errors.push(loadContactsPushState(database).lastError);
  }
  // The first two runs end with the error and keep the cursor. The third passes over the page,
  // finds nothing after it and ends without an error; the fourth has nothing to send.
  expect([pages.length, errors]).toEqual([3, ['VALIDATION_ERROR', 'VALIDATION_ERROR', null, null]]);
});

test('a run ends after twenty requests, and the next one goes on', async () => {
  const now = '2026-01-05T02:00:00.000Z';
  // All 4100 customers share one time, so only the id in the cursor tells where the next page
  // begins.
  store.database.execute(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 4100)
     INSERT INTO customers (id, name, created_at, updated_at) SELECT 'c' || i, 'Budi', ?1, ?1 FROM n`,
    [now],
  );
  const pages = serve();
  await pushContacts(store.services);
  // Ani is staff and takes one place in the first page, which leaves 199 for customers. Twenty
  // pages of 200 make 4000 contacts.
  expect(pages.map(({ length }) => length)).toEqual(Array(20).fill(200));
  await pushContacts(store.services);
  // The remaining 101 of the 4100 customers and Ani come with the second run.
  expect(pages.flat()).toHaveLength(4101);
});

test('staff are sent with the most senior position that they hold anywhere', async () => {
  const outlet = addOutlet(store, 'Cabang');
  // The second key can't be an outlet id, so its ADMIN role must not raise anybody's position.
  const roles = JSON.stringify({ [outlet]: roleIdOf(store, 'SUPERVISOR'), 'not an id': roleIdOf(store, 'ADMIN') });
  addStaff(store, 'Budi', 'CASHIER', { location_roles_json: roles, courier: 1 });
  addStaff(store, 'Citra', 'OWNER', { location_roles_json: roles });
  const sent: Contact[] = [];
  store.server.answer = async (_, { body }) => {
    sent.push(...(JSON.parse(String(body)) as ContactsRequest).contacts);
    return Response.json({});
  };
  await pushContacts(store.services);
  // The first contact is Ani. Budi holds CASHIER, SUPERVISOR and COURIER, of which SUPERVISOR
  // ranks highest. For an owner the roles by outlet aren't sent, although Citra's row has them.
  expect(sent.slice(1)).toMatchObject([
    { name: 'Budi', role: 'SUPERVISOR', locationRoles: { [outlet]: 'SUPERVISOR' } },
    { name: 'Citra', role: 'OWNER', locationRoles: null },
  ]);
});
