/*
 * Offers the countries in a dialog and closes it with the tapped code. Indonesia is a fixed row
 * above the search field, outside the list that comes from the server, so it can be chosen while
 * that list is loading or has failed, and no query hides it. The other countries are read once and
 * narrowed down here, on the device.
 */
import Flag from '@mui/icons-material/FlagOutlined';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { useServerRead } from '../../screen_pieces/use-server-read.ts';
import { foldForSearch } from '../regions/fold-text.ts';
import { PickerDialog } from './picker-dialog.tsx';
import { ServerChoices } from './server-choices.tsx';

/** Closes with the code of the country that was tapped. */
export function CountryPicker() {
  const close = useClose<string>();
  const reading = useServerRead(call.directory.listOtherCountries);
  const [query, setQuery] = useState('');
  const wanted = foldForSearch(query);
  // Stays undefined until there is an answer, which keeps "not read yet" apart from "nothing
  // matches". A name may match anywhere, a code only from its beginning: "ng" finds Singapore by
  // its name and NG by its code. An empty query matches every country.
  const found = reading.answer?.filter(
    ({ code, name }) => foldForSearch(name).includes(wanted) || foldForSearch(code).startsWith(wanted),
  );
  return (
    <PickerDialog title="Pilih negara">
      <ListItemButton data-testid="pp-country-ID" onClick={() => close('ID')}>
        <ListItemIcon>
          <Flag />
        </ListItemIcon>
        <ListItemText primary="Indonesia" />
      </ListItemButton>
      <SearchField id="pp-country-search" hint="Cari negara lain" value={query} onChange={setQuery} />
      <ServerChoices
        reading={{ ...reading, answer: found }}
        errorId="pp-country-error"
        note="Negara lain butuh internet."
      >
        {({ code, name }) => (
          <ListItemButton key={code} data-testid={`pp-country-${code}`} onClick={() => close(code)}>
            <ListItemText primary={name} secondary={code} />
          </ListItemButton>
        )}
      </ServerChoices>
    </PickerDialog>
  );
}
