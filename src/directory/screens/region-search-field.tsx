/*
 * Searches regions while somebody types and hands the tapped one to the caller. The field keeps
 * two texts: what is typed, shown at once, and what is wanted, which is the query the results are
 * read for. In Indonesia the second follows the first immediately, abroad only after a pause.
 * FoundRegions is mounted while the wanted text is long enough, and a tap there goes back through
 * select, which clears the field before it reports the pick.
 */
import LocationCity from '@mui/icons-material/LocationCity';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { useRef, useState } from 'react';
import { isIndonesia } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { foldForSearch, isSearchable } from '../regions/fold-text.ts';
import { pickedPlace, type RegionPick } from '../regions/region-pick.ts';

interface RegionSearchFieldProps {
  countryCode: string | null;
  onSelected: (pick: RegionPick) => void;
  /** The field's stable key. */
  id: string;
}

/** Places abroad are looked up on the server, once somebody stops typing for so many milliseconds. */
const pauseAbroad = 400;

/** Finds a place by the beginning of its name, and is empty again once one was chosen. */
export function RegionSearchField({ countryCode, onSelected, id }: RegionSearchFieldProps) {
  const [text, setText] = useState('');
  const [wanted, setWanted] = useState('');
  // A ref, because the timer has to outlast renders without causing one.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isHome = isIndonesia(countryCode);
  const type = (typed: string) => {
    setText(typed);
    // Drops the lookup that an earlier key press left waiting. Abroad, a second letter after 200
    // ms starts the 400 ms anew, so just the longer text is looked up.
    clearTimeout(timer.current);
    // A text that is too short skips the pause, so old results vanish at once.
    if (isHome || !isLongEnough(typed)) setWanted(typed);
    else timer.current = setTimeout(() => setWanted(typed), pauseAbroad);
  };
  const select = (pick: RegionPick) => {
    // Uses type rather than setText so that the wanted text is reset and a waiting lookup is
    // cancelled as well.
    type('');
    onSelected(pick);
  };
  return (
    <div>
      <SearchField
        id={id}
        label="Ketik kecamatan atau kota"
        hint={isHome ? 'mis. Cibiru' : 'mis. Kuala Lumpur'}
        value={text}
        onChange={type}
      />
      {isLongEnough(wanted) && <FoundRegions query={wanted} countryCode={countryCode} onSelected={select} />}
    </div>
  );
}

/**
 * Decides twice: whether typing abroad has to wait, and whether results are shown at all. Both
 * look at the folded text, not at the raw input.
 */
const isLongEnough = (text: string): boolean => isSearchable(foldForSearch(text));

interface FoundRegionsProps extends Pick<RegionSearchFieldProps, 'countryCode' | 'onSelected'> {
  query: string;
}

function FoundRegions({ query, countryCode, onSelected }: FoundRegionsProps) {
  const { answer: found, refusal } = useReadOrRefusal(call.directory.findRegions, query, countryCode);
  // Three cases share the line below: a refusal goes first, an empty answer means nothing was
  // found, and no answer yet means loading.
  const message = refusal ?? (found ? 'Tidak ditemukan' : 'Data wilayah sedang dimuat…');
  if (!found?.length) {
    return (
      <Typography
        variant="body2"
        color={refusal ? 'error' : 'textSecondary'}
        data-testid="pp-region-error"
        sx={{ p: 1 }}
      >
        {message}
      </Typography>
    );
  }
  return (
    <RowList>
      {found.map((pick, index) => (
        <ListItemButton
          key={pickedPlace(pick)?.id ?? pick.label}
          data-testid={`pp-region-hit-${index}`}
          onClick={() => onSelected(pick)}
        >
          <ListItemIcon>
            <LocationCity />
          </ListItemIcon>
          <ListItemText primary={pick.label} />
        </ListItemButton>
      ))}
    </RowList>
  );
}
