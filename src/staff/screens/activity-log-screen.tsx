import History from '@mui/icons-material/History';
import WarningAmber from '@mui/icons-material/WarningAmber';
import Box from '@mui/material/Box';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { clampLines, MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { ChipRow, ChoiceChip } from '../../core/screens/filters.tsx';
import { SelectField } from '../../core/screens/select-field.tsx';
import { useRead } from '../../core/screens/use-read.ts';
import type { ActivityEntry, ActivityFilter } from '../activity-log.ts';
import { activityDetails, activityTitle, isSensitiveActivity } from '../activity-text.ts';

const periods = [
  { days: 1, label: 'Hari ini' },
  { days: 7, label: '7 hari' },
  { days: 30, label: '30 hari' },
] as const;

/** Who did what, newest first, with a warning sign where the owner should look twice. */
export function ActivityLogScreen() {
  const [filter, setFilter] = useState<ActivityFilter>({ days: 1, userId: null, locationId: null, loginsOnly: false });
  const log = useRead(call.staff.loadActivityLog, filter);
  const change = (part: Partial<ActivityFilter>) => setFilter({ ...filter, ...part });
  return (
    <Screen title="Aktivitas">
      {log && (
        <MaxWidthContainer maxWidth={840}>
          <Stack sx={{ gap: 2 }}>
            <ChipRow>
              {periods.map(({ days, label }) => (
                <ChoiceChip key={days} label={label} selected={filter.days === days} onClick={() => change({ days })} />
              ))}
              <Box sx={{ width: 8 }} />
              <ChoiceChip
                id="activity-logins"
                label="Hanya login"
                selected={filter.loginsOnly}
                onClick={() => change({ loginsOnly: !filter.loginsOnly })}
              />
            </ChipRow>
            <SelectField
              label="Staf"
              value={filter.userId}
              options={[{ id: null, name: 'Semua staf' }, ...log.staff]}
              onChange={(userId) => change({ userId })}
            />
            {log.outlets.length >= 2 && (
              <SelectField
                label="Outlet"
                value={filter.locationId}
                options={[{ id: null, name: 'Semua outlet' }, ...log.outlets]}
                onChange={(locationId) => change({ locationId })}
              />
            )}
          </Stack>
          <SectionHeader title={`Riwayat (${log.entries.length})`} />
          {log.entries.length === 0 && <Typography color="textSecondary">Belum ada aktivitas</Typography>}
          <List disablePadding>
            {log.entries.map((entry) => (
              <ActivityRow key={entry.id} entry={entry} />
            ))}
          </List>
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

function ActivityRow({ entry }: { entry: ActivityEntry }) {
  const isSensitive = isSensitiveActivity(entry);
  return (
    <ListItem disableGutters divider>
      <ListItemIcon>{isSensitive ? <WarningAmber color="warning" /> : <History />}</ListItemIcon>
      <ListItemText
        primary={activityTitle(entry)}
        secondary={activityDetails(entry)}
        slotProps={{
          primary: { sx: { fontWeight: isSensitive ? 600 : 400 } },
          secondary: { sx: clampLines(4) },
        }}
      />
    </ListItem>
  );
}
