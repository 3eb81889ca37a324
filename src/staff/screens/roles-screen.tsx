/*
 * Lists the roles and opens the role form, with the tapped role or with null for a new one.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Tune from '@mui/icons-material/Tune';
import BuiltIn from '@mui/icons-material/VerifiedUserOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { offeredPermissions } from '../../core/config/roles.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { positionHere, positionLabel } from '../positions.ts';
import type { RoleRecord } from '../roles.ts';
import { RoleFormScreen } from './role-form-screen.tsx';

export function RolesScreen() {
  const { push } = useNavigator();
  // Undefined until the read is done; the list is then empty, but a new role can already be added.
  const roles = useRead(call.staff.listRoles);
  return (
    <ListScreen
      title="Peran"
      add={{ label: 'Peran baru', id: 'role-add', onClick: () => push(<RoleFormScreen existing={null} />) }}
    >
      <RowList>
        {roles?.map((role) => (
          <RoleRow key={role.id} role={role} onClick={() => push(<RoleFormScreen existing={role} />)} />
        ))}
      </RowList>
    </ListScreen>
  );
}

function RoleRow({ role, onClick }: { role: RoleRecord; onClick: () => void }) {
  // The count covers only rights that the form offers, so it equals the number of boxes ticked
  // there. Other stored keys are left out.
  const { name, systemRole, position, permissions } = role;
  // The owner role cannot be opened, as updateRole would refuse any change to it. Its row is
  // disabled but keeps full opacity, so that it stays as readable as the others.
  const isOwner = systemRole === 'OWNER';
  // Only a role the store made names its position, as in "5 hak · jabatan Kasir" for five offered
  // rights.
  const ownPosition = systemRole ? '' : ` · jabatan ${positionHere(position)}`;
  return (
    <ListRow
      data-testid={`role-row-${name}`}
      icon={systemRole ? <BuiltIn /> : <Tune />}
      title={positionLabel(systemRole, name)}
      details={
        isOwner
          ? 'Semua hak, semua cabang'
          : `${offeredPermissions.filter((key) => permissions.includes(key)).length} hak${ownPosition}`
      }
      trailing={!isOwner && <ChevronRight />}
      disabled={isOwner}
      onClick={onClick}
      sx={{ gap: 1, '&.Mui-disabled': { opacity: 1 } }}
    />
  );
}
