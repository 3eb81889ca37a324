import ChevronRight from '@mui/icons-material/ChevronRight';
import History from '@mui/icons-material/History';
import List from '@mui/material/List';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import type { ComponentType, ReactElement } from 'react';
import { sessionHasPermission } from '../../core/access.ts';
import type { UserSession } from '../../core/session.ts';
import { ActivityLogScreen } from '../../staff/screens/activity-log-screen.tsx';

interface SettingsRow {
  id: string;
  title: string;
  state?: string;
  icon: ComponentType;
  screen: ReactElement;
}

/** Every settings area that the user may open, with its present state. */
export function SettingsMenu({ session }: { session: UserSession }) {
  const { push } = useNavigator();
  const rows: SettingsRow[] = [];
  if (sessionHasPermission(session, 'audit.view')) {
    rows.push({
      id: 'settings-activity',
      title: 'Aktivitas',
      state: 'Siapa melakukan apa, dan kapan',
      icon: History,
      screen: <ActivityLogScreen />,
    });
  }
  return (
    <Screen title="Pengaturan">
      <MaxWidthContainer>
        <List disablePadding>
          {rows.map(({ id, title, state, icon: Icon, screen }) => (
            <ListItemButton key={id} data-testid={id} onClick={() => push(screen)}>
              <ListItemIcon>
                <Icon />
              </ListItemIcon>
              <ListItemText primary={title} secondary={state} />
              <ChevronRight />
            </ListItemButton>
          ))}
        </List>
      </MaxWidthContainer>
    </Screen>
  );
}
