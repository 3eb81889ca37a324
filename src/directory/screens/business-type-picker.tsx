/*
 * Lets somebody tick business types in a searchable sheet and hands the ticked codes back to
 * whoever opened it. The ticks live in the sheet's own state until the button at the bottom closes
 * it, so leaving it any other way changes nothing for the caller. The hook wraps the sheet for the
 * main types of one group, and calls back only when there is an answer.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { CheckRow } from '../../screen_pieces/fields.tsx';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { categoryGroups, categoryLabel, type TypeEntry, typeEntryByCode } from '../categories/categories.ts';
import { searchBusinessTypes } from '../categories/search-types.ts';

interface BusinessTypePickerProps {
  title: string;
  /**
   * Applied after the search, so a type that is turned down here doesn't show up however well it
   * matches.
   */
  mayChoose: (type: TypeEntry) => boolean;
  chosen: readonly string[];
  /** How many at most. */
  max?: number;
}

/** A sheet that closes with the codes of the chosen types: those that were chosen before stay in their order, in front. */
export function BusinessTypePicker({
  title,
  mayChoose,
  chosen,
  max = Number.POSITIVE_INFINITY,
}: BusinessTypePickerProps) {
  const close = useClose<string[]>();
  // Starts from `chosen` and then goes its own way, in the order of tapping. `chosen` itself stays
  // untouched, because `finish` needs its order.
  const [codes, setCodes] = useState(chosen);
  const [query, setQuery] = useState('');
  // A blank query offers the whole list. A code from the search that has no entry becomes an empty
  // array, which `flatMap` drops.
  const found = query.trim() ? searchBusinessTypes(query).flatMap((code) => typeEntryByCode(code) ?? []) : everyType;
  const offered = found.filter(mayChoose);
  const finish = () => {
    // A type that was unticked and ticked again gets its old place back. With a, b, c chosen,
    // unticking b, ticking d and then b gives the codes a, c, d, b; kept is a, b, c, and the sheet
    // closes with a, b, c, d.
    const kept = chosen.filter((code) => codes.includes(code));
    close([...kept, ...codes.filter((code) => !kept.includes(code))]);
  };
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <Box sx={{ px: 2, pb: 1 }}>
        <SearchField id="pp-type-search" hint="Cari, mis. londri, cuci motor, boba" value={query} onChange={setQuery} />
      </Box>
      <DialogContent dividers sx={{ height: '70dvh', px: 2, py: 0 }}>
        {offered.map(({ code, group, label }) => {
          // Once `max` is reached, only the rows without a tick are disabled. The ticked ones stay
          // open to tapping, or a full choice could never be changed.
          const isChosen = codes.includes(code);
          return (
            <CheckRow
              key={code}
              id={`pp-pick-${code}`}
              label={label}
              hint={categoryLabel(group)}
              checked={isChosen}
              disabled={!isChosen && codes.length >= max}
              onChange={() => setCodes(isChosen ? codes.filter((other) => other !== code) : [...codes, code])}
            />
          );
        })}
        {offered.length === 0 && (
          <Typography color="textSecondary" sx={{ py: 2 }}>
            Tidak ada jenis usaha yang cocok
          </Typography>
        )}
      </DialogContent>
      <DialogActions sx={{ p: 2 }}>
        <Button fullWidth variant="contained" data-testid="pp-pick-done" onClick={finish}>
          Pilih ({codes.length})
        </Button>
      </DialogActions>
    </>
  );
}

/** Asks which types of a group an outlet is. */
export function usePickMainTypes() {
  const { showSheet } = useNavigator();
  return async (group: string, chosen: readonly string[], onPicked: (types: string[]) => void): Promise<void> => {
    const title = `Jenis usaha · ${categoryLabel(group)}`;
    const isOffered = (type: TypeEntry) => type.group === group;
    const types = await showSheet<string[]>(<BusinessTypePicker title={title} mayChoose={isOffered} chosen={chosen} />);
    // An empty array is truthy, so unticking everything still reaches the caller as an empty
    // choice. Only a sheet closed without an answer is passed over.
    if (types) onPicked(types);
  };
}

/**
 * Stands below the components that use it, which works because they read it while rendering, after
 * the module has loaded.
 */
const everyType = categoryGroups.flatMap(({ types }) => types);
