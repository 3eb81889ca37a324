/*
 * Adds or edits an outlet or warehouse in one form. The stored outlet is turned into form fields
 * by outletFields and back by outletFromFields, and a missing outlet means a new one throughout.
 * What is shown depends partly on the stored outlet, such as its archive date or being the main
 * one, and partly on the values being typed, such as the chosen type. Opening hours live in the
 * same form and are saved with it, while the buttons for the outlet's state work on the stored
 * outlet.
 */
import TextField from '@mui/material/TextField';
import { Screen, SectionHeader, useClose } from 'kovani_mobile_ui';
import { PendingPointCard } from '../../directory/screens/pending-point-card.tsx';
import { PublicProfileTile } from '../../directory/screens/public-profile-tile.tsx';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { openingDays, usualOpeningDay } from '../opening-hours.ts';
import { type OutletFields, outletFields, outletFromFields } from '../outlet-fields.ts';
import type { OutletForm as StoredForm } from '../outlet-form.ts';
import { OpeningHoursEditor } from './opening-hours-editor.tsx';
import { OutletStateButtons } from './outlet-state-buttons.tsx';

/** Adds an outlet or a warehouse (without an id), or changes one. */
export function OutletFormScreen({ outletId }: { outletId: string | null }) {
  // Also read for a new outlet, with a null id: the answer then has no outlet but still brings the
  // managers to choose from.
  const stored = useRead(call.store.loadOutletForm, outletId);
  return stored ? <OutletForm {...stored} /> : <Screen title="Cabang" />;
}

/**
 * The ids are the stored types, and the form compares with STORE to decide on the pickup fields.
 */
const outletTypes = [
  { id: 'STORE', name: 'Toko / cabang (melayani pelanggan)' },
  { id: 'WAREHOUSE', name: 'Gudang' },
];

/**
 * Mounted once the stored data is there, since its starting values are taken from it. A new outlet
 * gets neither the cards about its public page nor the state buttons, as those need an existing
 * id.
 */
function OutletForm({ outlet, managers }: StoredForm) {
  const close = useClose();
  const form = useForm(
    outletFields(outlet),
    async (fields) => {
      // A null id makes this an addition. Closing comes after the await, so a refused save leaves
      // the form open with its values.
      await call.store.saveOutlet(outlet?.id ?? null, outletFromFields(fields));
      close();
    },
    { savedText: 'Cabang disimpan' },
  );
  // The code field puts its upper-cased value after the spread of form.field, and that order
  // matters: the other way round the spread would win and small letters would show.
  const { values } = form;

  // False for a new outlet. The main outlet keeps its type, so the select offers just the present
  // one: for a main STORE the list shrinks from two options to one. It also gets no state buttons.
  const isMain = outlet?.is_default === 1;
  // Follows the typed value, not the stored one: choosing the warehouse type hides the pickup
  // fields at once, before saving. What was typed in them stays in the form and is back when the
  // type is changed again.
  const isStore = values.type === 'STORE';
  return (
    <FormScreen
      title={outlet ? `Ubah ${outlet.name}` : 'Tambah cabang'}
      form={form}
      submitId="branch-save"
      maxWidth={640}
    >
      {outlet && <PendingPointCard locationId={outlet.id} />}
      {outlet && !outlet.archived_at && <PublicProfileTile outletId={outlet.id} />}
      <TextField
        label="Nama cabang"
        placeholder="mis. Cimahi"
        {...form.field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'words' } }}
      />
      <TextField
        label="Kode cabang"
        placeholder="mis. CMH"
        {...form.field('code', '2–4 huruf/angka, unik. Dipakai di nomor dokumen: CMH-H2-20261019-0007.')}
        value={values.code.toUpperCase()}
        slotProps={{ htmlInput: { 'data-testid': 'branch-code', autoCapitalize: 'characters', maxLength: 4 } }}
      />
      <SelectField
        label="Jenis"
        options={outletTypes.filter(({ id }) => !isMain || id === values.type)}
        {...form.choice('type')}
      />
      <SelectField
        id="branch-manager"
        label="Penanggung jawab (opsional)"
        options={[{ id: null, name: 'Belum ditentukan' }, ...managers]}
        {...form.choice('managerUserId')}
        {...form.mark('managerUserId', 'Staf yang punya akses ke cabang ini')}
      />
      <TextField label="Alamat" multiline maxRows={3} {...form.field('address')} />
      <TextField
        label="Telepon / WhatsApp cabang"
        type="tel"
        {...form.field('phone', 'Tampil di halaman status servis & pesan WhatsApp order cabang ini.')}
      />
      {isStore && <PickupFields form={form} />}

      <SectionHeader title="Profil cabang" />
      <TextField label="Email cabang (opsional)" type="email" {...form.field('email')} />
      <TextField
        label="Header struk cabang"
        multiline
        {...form.field('receiptHeader', 'Kosong = header struk toko')}
        slotProps={{ htmlInput: { 'data-testid': 'branch-header', maxLength: 300 } }}
      />
      <TextField
        label="Footer struk cabang"
        multiline
        {...form.field('receiptFooter', 'Kosong = footer struk toko')}
        slotProps={{ htmlInput: { 'data-testid': 'branch-footer', maxLength: 300 } }}
      />
      <OwnHours form={form} />
      {outlet && !isMain && <OutletStateButtons outlet={outlet} />}
    </FormScreen>
  );
}

/**
 * Pickup settings that make sense for a store alone. The fields write into the parent's form and
 * are saved with it.
 */
const PickupFields = ({ form }: { form: Form<OutletFields> }) => (
  <>
    <SectionHeader title="Antar-jemput dari web" />
    <SwitchRow
      label="Terima permintaan jemput"
      hint="Permintaan dari halaman toko masuk ke cabang terdekat yang menerima jemput dan punya kurir aktif."
      {...form.toggle('pickupEnabled')}
    />
    <TextField
      label="Titik lokasi cabang"
      placeholder="-6.914744, 107.609810"
      {...form.field('point', 'Salin dari aplikasi peta (tekan lama di lokasi cabang → salin koordinat).')}
      slotProps={{ htmlInput: { 'data-testid': 'branch-point' } }}
    />
    <DecimalField label="Jarak jemput maksimal (km)" {...form.field('pickupRadiusKm', 'Kosongkan bila tanpa batas.')} />
  </>
);

/**
 * A full week with the usual times, used when an outlet first gets hours of its own. The days
 * share one object, which is fine as long as nobody changes it in place; the editor replaces a day
 * by a copy.
 */
const usualHours = Object.fromEntries(openingDays.map((day) => [day, usualOpeningDay]));

/**
 * Switches between the store's hours and a week of the outlet's own, and shows the editor for the
 * latter.
 */
function OwnHours({ form }: { form: Form<OutletFields> }) {
  // Null means that the outlet follows the store's hours; there is no separate flag. Switching off
  // therefore drops the outlet's week, and switching on again starts from the usual one, not from
  // what was set before.
  const { hours } = form.values;
  return (
    <>
      <SwitchRow
        id="branch-own-hours"
        label="Jam buka khusus cabang ini"
        hint="Mati = mengikuti jam buka toko"
        checked={hours !== null}
        onChange={(hasOwn) => form.change({ hours: hasOwn ? usualHours : null })}
      />
      {hours && <OpeningHoursEditor hours={hours} onChanged={(changed) => form.change({ hours: changed })} />}
    </>
  );
}
