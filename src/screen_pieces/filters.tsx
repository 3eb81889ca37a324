import Chip from '@mui/material/Chip';
import Stack from '@mui/material/Stack';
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
      color={selected ? 'secondary' : 'default'}
      variant={selected ? 'filled' : 'outlined'}
      aria-pressed={selected}
      onClick={onClick}
      // A long label takes a second line.
      sx={{ height: 'auto', minWidth: 64, flexShrink: 0, '& .MuiChip-label': { py: 0.5, whiteSpace: 'normal' } }}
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
