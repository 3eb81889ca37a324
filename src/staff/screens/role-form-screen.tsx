/*
 * Edits a role's position and rights, or makes a new role. The form keeps only the boxes touched
 * since it was opened and lays them over the rights the role came with. Saving turns them into a
 * list of rights to add and one of rights to remove, so the untouched ones are in neither. The
 * signed-in user's own rights decide which boxes can be used.
 */
import Alert from '@mui/material/Alert';
import Card from '@mui/material/Card';
import TextField from '@mui/material/TextField';
import { Screen, useClose } from 'kovani_mobile_ui';
import {
  allPermissions,
  neededBeside,
  offeredPermissions,
  type Permission,
  permissions as permissionLabels,
} from '../../core/config/roles.ts';
import { validationError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { CheckRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { assignablePositions, positionHere, positionLabel } from '../positions.ts';
import type { RoleRecord } from '../roles.ts';

/**
 * Made once on loading, as the positions do not depend on the role being edited.
 */
const positions = assignablePositions.map(({ code }) => ({ id: code, name: positionHere(code) }));

const positionHint = 'Nama peran mengikuti jabatan (mis. Kasir, Kasir (2)). Jabatan ini yang tampil di Akun Kovani.';

/** Says what a role may do. Null makes a new one. */
export function RoleFormScreen({ existing: role }: { existing: RoleRecord | null }) {
  const close = useClose();
  const editor = useRead(call.staff.currentOutletAccess);
  const form = useForm(
    { ticks: {} as Partial<Record<Permission, boolean>>, position: role?.position ?? null },
    async ({ ticks, position }) => {
      // Can only happen for a new role, since an existing one starts with its position.
      if (position === null) throw validationError('Pilih jabatan dulu', 'position');
      // Compares strictly, so an untouched key, being undefined, falls out of both lists. With A
      // ticked and B unticked, true gives A, false gives B, and C is not mentioned.
      const setTo = (isTicked: boolean) => allPermissions.filter((key) => ticks[key] === isTicked);
      // Null tells saveRole to leave position and name alone. A new role has no position to match,
      // so its choice is always sent.
      const chosen = position === role?.position ? null : position;
      await call.staff.saveRole(role?.id ?? null, setTo(true), chosen, setTo(false));
      close();
    },
    { savedText: 'Peran disimpan' },
  );
  const { ticks } = form.values;
  // A touched box wins, even when it is false, because ?? falls back to the role only on
  // undefined. For a new role, all untouched boxes are empty.
  const permissions = allPermissions.filter((key) => ticks[key] ?? role?.permissions.includes(key));

  const title = role ? `Ubah ${positionLabel(role.systemRole, role.name)}` : 'Peran baru';
  // Until the editor's rights are known, the boxes cannot be opened or locked rightly. This return
  // has to stay below the hooks, which React needs in the same order on each render.
  if (!editor) return <Screen title={title} />;
  // A right the editor lacks stays open while it is ticked. This only steers the boxes: saveRole
  // measures the rights again.
  const mayChange = (key: Permission) =>
    editor.systemRole === 'OWNER' || editor.permissions.includes(key) || permissions.includes(key);
  return (
    <FormScreen title={title} form={form} submitId="role-save">
      {role?.systemRole ? (
        <TextField
          disabled
          label="Jabatan"
          value={positionHere(role.position)}
          helperText="Jabatan peran bawaan tetap. Hak aksesnya bisa disesuaikan."
        />
      ) : (
        <SelectField
          id="role-position"
          label="Jabatan"
          placeholder="Pilih jabatan"
          options={positions}
          {...form.choice('position')}
          {...form.mark('position', positionHint)}
        />
      )}
      {editor.systemRole !== 'OWNER' && (
        <Alert severity="info">Anda hanya bisa memberi hak yang Anda miliki sendiri.</Alert>
      )}
      <Card sx={{ px: 2, py: 1 }}>
        {offeredPermissions.map((key) => (
          <CheckRow
            key={key}
            id={`perm-${key}`}
            label={permissionLabels[key]}
            problem={missingBeside(key, permissions)}
            checked={permissions.includes(key)}
            disabled={!mayChange(key)}
            onChange={(isTicked) => form.change({ ticks: { ...ticks, [key]: isTicked } })}
          />
        ))}
      </Card>
    </FormScreen>
  );
}

/**
 * Gives a hint and does not stop the save. It appears only when the right is chosen, needs another
 * one beside it, and that one is not chosen.
 */
function missingBeside(right: Permission, chosen: readonly string[]): string | undefined {
  const needed = neededBeside[right];
  if (!needed || !chosen.includes(right) || chosen.includes(needed)) return undefined;
  return `Layarnya baru lengkap bersama "${permissionLabels[needed]}"`;
}
