/*
 * Lets the form hold an optional village inside an area that is already chosen. Tapping the row
 * opens a picker for that area, and its answer becomes the form's subarea. Once there is one, the
 * row shows its name and a button to clear it.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Close from '@mui/icons-material/Close';
import IconButton from '@mui/material/IconButton';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import { useNavigator } from 'kovani_mobile_ui';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import type { RegionRef } from '../map-profile.ts';
import { markOf, type ProfileFormProps } from './profile-form.tsx';
import { VillagePicker } from './village-picker.tsx';

/** The village within the chosen district. */
export function ProfileVillageField({ form, area }: ProfileFormProps & { area: RegionRef }) {
  const { subarea } = form.values;
  const { showDialog } = useNavigator();
  const pick = async () => {
    const chosen = await showDialog<RegionRef>(<VillagePicker area={area} />);
    // Closing the picker without a choice keeps the present village. Going back to none is up to
    // the clear button, which writes null.
    if (chosen) form.change({ subarea: chosen });
  };
  // The clear button stands beside the row's button and not inside it, so a tap on it doesn't open
  // the picker as well.
  return (
    <MarkedGroup {...markOf(form, 'subarea')}>
      <Stack direction="row" sx={{ alignItems: 'center' }}>
        <ListItemButton disableGutters data-testid="pp-subarea" onClick={pick}>
          <ListItemText
            primary={subarea?.name ?? 'Kelurahan / desa (opsional)'}
            secondary={subarea ? 'Ketuk untuk mengganti' : 'Butuh internet untuk memilih'}
          />
          {!subarea && <ChevronRight />}
        </ListItemButton>
        {subarea && (
          <IconButton aria-label="Hapus kelurahan" onClick={() => form.change({ subarea: null })}>
            <Close />
          </IconButton>
        )}
      </Stack>
    </MarkedGroup>
  );
}
