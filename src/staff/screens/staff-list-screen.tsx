/*
 * Shows the staff as a list with a form beside it, and explains the roles underneath. One read
 * brings both the people and the roles, while one detail handle knows which account the form has
 * open and so also which row is marked as selected. The buttons for roles and activity leave this
 * pair and push a screen of their own. Each row compares its user with the session to mark whoever
 * is signed in.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import History from '@mui/icons-material/History';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { PersonAvatar } from '../../screen_pieces/person-avatar.tsx';
import { useMay, useSession } from '../../screen_pieces/session.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { positionLabel, roleDescription } from '../positions.ts';
import type { RoleRecord } from '../roles.ts';
import type { StaffListRow } from '../staff-directory.ts';
import { ActivityLogScreen } from './activity-log-screen.tsx';
import { RolesScreen } from './roles-screen.tsx';
import { StaffFormScreen } from './staff-form-screen.tsx';

/** Everybody who works here, and what each role may do. */
export function StaffListScreen() {
  // Without a value until the read has answered, so the heading and the add button can show first;
  // rows and role descriptions follow once there is one.
  const list = useRead(call.staff.loadStaffList);
  // The form learns from the opened id whom it is about: a row passes its user's id, the add
  // button passes none.
  const detail = useDetail(StaffFormScreen, 'Pilih staf di kiri, atau ketuk "Tambah staf".');
  return (
    <ListScreen
      title="Staf & PIN"
      add={{ label: 'Tambah staf', id: 'staff-add', onClick: () => detail.open('') }}
      actions={<StaffActions />}
      detail={detail}
    >
      <ListHead>
        <Typography color="textSecondary">
          Setiap staf masuk dengan nama & PIN sendiri. Peran menentukan apa yang boleh dilakukan.
        </Typography>
      </ListHead>
      <RowList>
        {list?.staff.map((user) => (
          <StaffRow
            key={user.id}
            user={user}
            selected={user.id === detail.openId}
            onClick={() => detail.open(user.id)}
          />
        ))}
      </RowList>
      {list && <RoleDescriptions roles={list.roles} />}
    </ListScreen>
  );
}

function StaffActions() {
  const { push } = useNavigator();
  // Asked before the markup, since a hook has to run on every render whatever it answers. The
  // answer only decides whether the button shows.
  const maySeeActivity = useMay('audit.view');
  return (
    <>
      <Button data-testid="staff-roles" onClick={() => push(<RolesScreen />)}>
        Peran
      </Button>
      {maySeeActivity && (
        <IconButton aria-label="Aktivitas" data-testid="staff-activity" onClick={() => push(<ActivityLogScreen />)}>
          <History />
        </IconButton>
      )}
    </>
  );
}

/**
 * StaffRow reads only the user. The other props travel on to ListRow in the rest object, so a prop
 * added here ends up there too unless StaffRow takes it out.
 */
interface StaffRowProps {
  user: StaffListRow;
  selected: boolean;
  onClick: () => void;
}

function StaffRow({ user, ...button }: StaffRowProps) {
  const { id, name, username, active, systemRole, roleName, outletNames } = user;
  // Your own row says "Anda" instead of showing the arrow, but keeps its onClick, so it still
  // opens the form.
  const isSelf = id === useSession().userId;
  // Empty parts are dropped before joining, so no separator stands alone: an inactive budi without
  // outlet names gets his position, "budi" and "nonaktif", with two dots between them.
  const details = [positionLabel(systemRole, roleName), username, outletNames, !active && 'nonaktif'];
  return (
    <ListRow
      data-testid={`staff-${id}`}
      icon={<PersonAvatar name={name} active={active} />}
      title={name}
      details={details.filter(Boolean).join(' · ')}
      state={isSelf && 'Anda'}
      trailing={!isSelf && <ChevronRight />}
      sx={{ gap: 2, color: active ? undefined : 'text.secondary' }}
      {...button}
    />
  );
}

/**
 * A role whose systemRole has no description is left out, rather than shown as a bare name.
 */
const RoleDescriptions = ({ roles }: { roles: readonly RoleRecord[] }) => (
  <Box sx={{ px: 2, pt: 1 }}>
    <SectionHeader title="Peran" />
    <Card sx={{ px: 2, py: 1 }}>
      {roles
        .filter(({ systemRole }) => roleDescription(systemRole))
        .map(({ id, systemRole, name }) => (
          <ListItem key={id} component="div" disableGutters disablePadding>
            <ListItemText primary={positionLabel(systemRole, name)} secondary={roleDescription(systemRole)} />
          </ListItem>
        ))}
    </Card>
  </Box>
);
