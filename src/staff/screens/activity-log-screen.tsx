/*
 * Shows the history of activity under filters for period, logins, staff member and outlet. The
 * filters live in one search state, and the wanted filter goes to the loader. Its single answer
 * feeds the choices in the filters, the total in the heading and the rows. Until an answer is
 * there, the filters and the heading are left out and the list gets no rows. Helpers put each
 * entry into words and judge whether it is sensitive; the row only decides how that looks.
 */
import History from '@mui/icons-material/History';
import WarningAmber from '@mui/icons-material/WarningAmber';
import Box from '@mui/material/Box';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { clampLines, SectionHeader } from 'kovani_mobile_ui';
import { groupThousands } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { withWholeNumbers } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ActivityEntry, ActivityFilter } from '../activity-log.ts';
import { activityDetails, activityTitle, isSensitiveActivity } from '../activity-text.ts';

/**
 * The number goes into the filter as it is and also serves as the React key, so each must be
 * different.
 */
const periods = [
  { days: 1, label: 'Hari ini' },
  { days: 7, label: '7 hari' },
  { days: 30, label: '30 hari' },
] as const;

/** Who did what, newest first, with a warning sign where the owner should look twice. */
export function ActivityLogScreen() {
  // Null means no limit, which is why the "Semua" options below have null as their id. The 1 must
  // be one of the periods above, or no chip would be selected at the start.
  const list = useLongSearch<ActivityFilter>({ days: 1, userId: null, locationId: null, loginsOnly: false });
  // Each control hands over only the field it governs, and the logins chip turns its value round,
  // so a second tap lifts that filter.
  const { wanted, change } = list;
  // One read serves filters and rows alike. The outlet filter needs at least two outlets, since
  // with one there is nothing to choose between.
  const log = useRead(call.staff.loadActivityLog, wanted);
  return (
    <ListScreen title="Aktivitas">
      {log && (
        <ListHead>
          <ChipRow>
            {periods.map(({ days, label }) => (
              <ChoiceChip key={days} label={label} selected={wanted.days === days} onClick={() => change({ days })} />
            ))}
            <Box sx={{ width: 8 }} />
            <ChoiceChip
              id="activity-logins"
              label="Hanya login"
              selected={wanted.loginsOnly}
              onClick={() => change({ loginsOnly: !wanted.loginsOnly })}
            />
          </ChipRow>
          <SelectField
            label="Staf"
            value={wanted.userId}
            options={[{ id: null, name: 'Semua staf' }, ...log.staff]}
            onChange={(userId) => change({ userId })}
          />
          {log.outlets.length >= 2 && (
            <SelectField
              label="Cabang"
              value={wanted.locationId}
              options={[{ id: null, name: 'Semua cabang' }, ...log.outlets]}
              onChange={(locationId) => change({ locationId })}
            />
          )}
        </ListHead>
      )}
      {log && (
        <Box sx={{ px: 2 }}>
          <SectionHeader title={`Riwayat (${groupThousands(log.count)})`} />
        </Box>
      )}
      <LongList rows={log?.entries} idOf={({ id }) => id} search={list} empty="Belum ada aktivitas">
        {(entry) => <ActivityRow entry={entry} />}
      </LongList>
    </ListScreen>
  );
}

/**
 * A ListItem is an li unless told otherwise; as a div it can stand outside a ul. The details are
 * cut off after four lines, so one long entry cannot fill the screen.
 */
function ActivityRow({ entry }: { entry: ActivityEntry }) {
  // Asked once and used for both the icon and the weight of the title, so the two cannot disagree.
  const isSensitive = isSensitiveActivity(entry);
  return (
    <ListItem component="div" divider sx={{ gap: 1 }}>
      <ListItemIcon sx={{ minWidth: 32 }}>{isSensitive ? <WarningAmber color="warning" /> : <History />}</ListItemIcon>
      <ListItemText
        primary={withWholeNumbers(activityTitle(entry))}
        secondary={activityDetails(entry)}
        slotProps={{
          primary: { sx: { fontWeight: isSensitive ? 600 : 400 } },
          secondary: { sx: clampLines(4) },
        }}
      />
    </ListItem>
  );
}
