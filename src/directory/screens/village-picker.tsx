/*
 * Reads the villages of one district from the server and closes with the one that was tapped. The
 * reading is handed whole to ServerChoices, which shows the waiting, the failure with its retry,
 * or the list, so this picker only has to draw a single row.
 */
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useServerRead } from '../../screen_pieces/use-server-read.ts';
import type { RegionRef } from '../map-profile.ts';
import { PickerDialog } from './picker-dialog.tsx';
import { ServerChoices } from './server-choices.tsx';

/** Closes with the village of a district that was tapped. */
export function VillagePicker({ area }: { area: RegionRef }) {
  const close = useClose<RegionRef>();
  // A village without a code is still told apart in the list, since its row's test id falls back
  // to the id.
  const reading = useServerRead(call.directory.listVillages, area);
  return (
    <PickerDialog title={`Kelurahan / desa di ${area.name}`}>
      <ServerChoices reading={reading} errorId="pp-subarea-error">
        {(village) => (
          <ListItemButton
            key={village.id}
            data-testid={`pp-subarea-${village.code || village.id}`}
            onClick={() => close(village)}
          >
            <ListItemText primary={village.name} />
          </ListItemButton>
        )}
      </ServerChoices>
    </PickerDialog>
  );
}
