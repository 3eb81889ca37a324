/*
 * Controls for narrowing a list: chips that show whether they are chosen, a row that wraps them,
 * and a select with an entry for everything. None of them keeps a choice itself; the caller passes
 * in the current one and is told of a change.
 */
import Chip from '@mui/material/Chip';
import MenuItem from '@mui/material/MenuItem';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import type { ReactElement, ReactNode } from 'react';

interface ChoiceChipProps {
  label: string;
  selected: boolean;
  onClick: () => void;
  id?: string;
  icon?: ReactElement;
}

/** One of several things to choose from, or something to switch on. */
export function ChoiceChip({ label, selected, onClick, id, icon }: ChoiceChipProps) {
  return (
    <Chip
      data-testid={id}
      icon={icon}
      label={label}
      color={selected ? 'primary' : 'default'}
      variant={selected ? 'filled' : 'outlined'}
      aria-pressed={selected}
      onClick={onClick}
    />
  );
}

export function ChipRow({ children }: { children: ReactNode }) {
  return (
    <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1 }}>
      {children}
    </Stack>
  );
}

interface FilterSelectProps {
  label: string;
  /** The first entry, which filters nothing. */
  allLabel: string;
  /**
   * Null while nothing is filtered.
   */
  value: string | null;
  options: readonly { id: string; name: string }[];
  onChange: (id: string | null) => void;
}

export function FilterSelect({ label, allLabel, value, options, onChange }: FilterSelectProps) {
  // A select needs a text as its value, so the empty text stands for null in both directions: null
  // shows `allLabel`, and choosing that entry reports null. No option may therefore have an empty
  // id. `displayEmpty` and `shrink` keep that entry readable, without the label lying over it.
  return (
    <TextField
      select
      size="small"
      label={label}
      value={value ?? ''}
      onChange={(event) => onChange(event.target.value || null)}
      slotProps={{ select: { displayEmpty: true }, inputLabel: { shrink: true } }}
    >
      <MenuItem value="">{allLabel}</MenuItem>
      {options.map(({ id, name }) => (
        <MenuItem key={id} value={id}>
          {name}
        </MenuItem>
      ))}
    </TextField>
  );
}
