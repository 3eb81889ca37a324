/*
 * Adds a staff member or changes one, with role, PIN, outlets and courier work in a single form.
 * The stored state is loaded first and then seeds the form. The chosen role decides which parts
 * are asked for, and the same conditions govern both what is shown and what the submit checks and
 * sends. A new person may be followed by an offer of shifts, and switching somebody off first asks
 * about their unfinished work.
 */
import TextField from '@mui/material/TextField';
import { Screen, SectionHeader, useClose, useNavigator } from 'kovani_mobile_ui';
import { useStaffShiftOffer } from '../../cash/screens/use-staff-shift-offer.tsx';
import { validationError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { PinField, RadioRows, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { defaultAccessForRole, outletIdsFromForm, outletsText } from '../outlet-access-mode.ts';
import { positionLabel, roleDescription } from '../positions.ts';
import type { RoleRecord } from '../roles.ts';
import type { StaffFormState } from '../staff-form.ts';
import { OutletAccessFields } from './outlet-access-fields.tsx';

const titleFor = (userId: string | null): string => (userId === null ? 'Tambah staf' : 'Ubah staf');

/** Adds somebody to the staff (without an id), or changes who is there. */
export function StaffFormScreen({ id }: { id: string }) {
  // From here on, null is the mark of a new person.
  const userId = id || null;
  const state = useRead(call.staff.loadStaffFormState, userId);
  // The form is mounted only when the state is there, because useForm takes its starting values
  // from it.
  return state ? <StaffForm userId={userId} {...state} /> : <Screen title={titleFor(userId)} />;
}

interface StaffFormProps extends StaffFormState {
  userId: string | null;
}

/**
 * The stored values are kept beside the form's own, so that the submit can tell whether the role
 * or the active switch was changed.
 */
function StaffForm({ userId, roles, givable, hasSeveralOutlets, values: stored }: StaffFormProps) {
  const close = useClose();
  const { backToFirst, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const offerShifts = useStaffShiftOffer();
  const isNew = userId === null;
  const isSelf = useSession().userId === userId;

  // This function uses asksForPin and asksForOutlets, which are declared further down. That works
  // because it runs on submit, after the render has reached them; calling it during the render
  // would throw.
  const form = useForm({ ...stored, pin: '', repeat: '', noPhone: false }, async (values) => {
    const { name, phone, username, roleId, courier, active, accessMode, locationIds, pin, repeat } = values;
    if (roleId === null) throw validationError('Pilih peran');
    // Skipped when no PIN is asked for. For an existing person, two empty fields are equal and
    // pass.
    if (asksForPin && repeat !== pin) throw validationError('Ulangi PIN tidak sama', 'repeat');
    // Matters only in the mode with tick boxes; the other modes do not use locationIds for their
    // choice.
    if (asksForOutlets && accessMode === 'SELECTED' && locationIds.length === 0) {
      throw validationError('Centang minimal satu cabang', 'accessMode');
    }
    // Where outlets are not asked for, undefined is sent, so that values hidden in the form are
    // not taken for a choice.
    const details = {
      name,
      phone,
      roleId,
      courier,
      locationIds: asksForOutlets ? outletIdsFromForm(values) : undefined,
    };
    if (isNew) {
      // Null in place of a PIN stands for somebody without a phone.
      const newId = await call.staff.createStaff({ ...details, username, pin: asksForPin ? pin : null });
      showMessage(
        `Staf ${name.trim()} ditambahkan${asksForOutlets ? ` di ${outletsText(values, givable.outlets)}` : ''}`,
      );
      // Needs the id of the new person, so it comes after the creation. It is awaited, which keeps
      // this screen open until the offer is done.
      await offerShifts.run(newId);
    } else {
      // Only the step from active to inactive asks. Saving somebody who was already inactive does
      // not ask again.
      if (stored.active && !active) {
        const vehicles = await call.workshop.unfinishedWorkOf(userId);
        // With no vehicles the dialog is skipped. With two, it lists both, and any answer but a
        // yes ends the submit before updateStaff, so the other edits are not saved either and the
        // form stays open.
        const mayGo = vehicles.length === 0 || (await showDialog<boolean>(unfinishedWorkDialog(name, vehicles)));
        if (!mayGo) return;
      }
      // An empty PIN field becomes null, which leaves the old PIN as it is. The username is not
      // sent, matching its locked field.
      await call.staff.updateStaff(userId, { ...details, active, newPin: pin || null });
      showMessage('Data staf disimpan');
    }
    // With another role, the screens below may no longer be for this user.
    if (isSelf && roleId !== stored.roleId) backToFirst();
    else close();
  });
  const { values, field, toggle, change } = form;

  // Null covers three cases: no role chosen, a role not in the list, and a role that the store
  // made itself.
  const systemRoleOf = (roleId: string | null) => roles.find(({ id }) => id === roleId)?.systemRole ?? null;
  const systemRole = systemRoleOf(values.roleId);
  const mayDoWithoutPin = isNew && systemRole === 'PETUGAS';
  // The switch counts only while it is on offer. If somebody turns it on and then picks another
  // role, noPhone is still true, but the PIN is asked for again.
  const asksForPin = !(mayDoWithoutPin && values.noPhone);
  // An owner works in all outlets, and a store with one outlet has nothing to choose.
  const asksForOutlets = hasSeveralOutlets && systemRole !== 'OWNER';
  // For a new person, each change of role also sets the outlet access anew, over anything already
  // picked. For an existing one the spread adds nothing, so their access stays.
  const chooseRole = (roleId: string) =>
    change({ roleId, ...(isNew && defaultAccessForRole(systemRoleOf(roleId), givable, values.outletId)) });

  return (
    <FormScreen
      title={titleFor(userId)}
      form={form}
      submitLabel={isNew ? 'Tambah staf' : 'Simpan'}
      submitId="staff-save"
      maxWidth={640}
    >
      <TextField
        label="Nama"
        placeholder="mis. Sari"
        {...field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'words', autoComplete: 'off' } }}
      />
      <TextField
        label="No. HP (opsional)"
        placeholder="mis. 0812-3456-7890"
        type="tel"
        {...field('phone', 'Untuk Akun Kovani staf. Login tetap dengan PIN.')}
        slotProps={{ htmlInput: { maxLength: 30, autoComplete: 'off', 'data-testid': 'staff-phone' } }}
      />
      <TextField
        label="Username"
        placeholder="mis. sari"
        disabled={!isNew}
        {...field(
          'username',
          isNew
            ? 'Huruf kecil/angka, 3–32 karakter. Dipakai saat persetujuan supervisor.'
            : 'Username tidak bisa diubah.',
        )}
        slotProps={{
          htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', autoComplete: 'off', spellCheck: false },
        }}
      />
      <SectionHeader title="Peran" />
      <RadioRows label="Peran" options={roles.map(roleOption)} value={values.roleId} onChange={chooseRole} />
      {mayDoWithoutPin && (
        <SwitchRow
          id="staff-no-phone"
          label="Tidak memakai HP"
          hint="Dibuat dengan PIN acak. Tetap bisa dipilih di order dan mendapat komisi."
          {...toggle('noPhone')}
        />
      )}
      {asksForPin && (
        <>
          <PinField label={isNew ? 'PIN (4–8 angka)' : 'PIN baru (kosongkan bila tidak diganti)'} {...field('pin')} />
          <PinField label="Ulangi PIN" {...field('repeat')} />
        </>
      )}
      {asksForOutlets && <OutletAccessFields givable={givable} form={form} />}
      <SwitchRow
        id="staff-courier"
        label="Kurir antar-jemput"
        hint="Muncul di daftar petugas antar; cabang dengan kurir aktif bisa menerima permintaan jemput dari web."
        {...toggle('courier')}
      />
      {!isNew && (
        <SwitchRow
          label="Aktif"
          hint={
            isSelf
              ? 'Akun sendiri tidak bisa dinonaktifkan.'
              : 'Staf nonaktif tidak bisa masuk lagi: di HP ini langsung, di HP lain begitu terhubung internet. HP yang masih ia bawa dikeluarkan di Pengaturan → Sinkronisasi.'
          }
          {...toggle('active')}
          disabled={isSelf}
        />
      )}
    </FormScreen>
  );
}

/**
 * Its answer decides in the submit whether the person is switched off. The vehicles are listed one
 * to a line, so the owner can see which orders need another mechanic first.
 */
const unfinishedWorkDialog = (name: string, vehicles: readonly string[]) => (
  <ConfirmDialog
    title={`${name} masih mengerjakan ${vehicles.length} kendaraan`}
    text={`${vehicles.join('\n')}\n\nKomisinya tetap untuk ${name}. Bila orang lain yang melanjutkan, ganti mekaniknya di order dulu.`}
    confirmLabel="Nonaktifkan"
    ids={{ confirm: 'staff-off-confirm' }}
  />
);

/**
 * The value is the role's id, which the form keeps; the id here only names the element. A role of
 * the store has no systemRole and uses its name, which uniqueRoleName keeps different from the
 * others.
 */
const roleOption = ({ id, name, systemRole }: RoleRecord) => ({
  id: `role-${systemRole ?? name}`,
  value: id,
  label: positionLabel(systemRole, name),
  hint: roleDescription(systemRole),
});
