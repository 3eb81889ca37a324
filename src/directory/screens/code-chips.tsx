import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { codesOf, storeCategoryLabels } from '../categories/categories.ts';

interface CodeChipsProps {
  list: keyof typeof storeCategoryLabels;
  value: readonly string[];
  onChange: (codes: string[]) => void;
  /** Begins the stable key of each chip, which ends with its code. */
  id: string;
  error?: boolean;
  helperText?: string;
  /** The stable key of the line that says what is wrong. */
  lineId?: string;
}

/** Several things of one of the profile's short lists, always in the order of that list. */
export function CodeChips({ list, value, onChange, id, ...marks }: CodeChipsProps) {
  const toggle = (tapped: string) => onChange(codesOf(list, (code) => value.includes(code) !== (code === tapped)));
  return (
    <MarkedGroup {...marks}>
      <ChipRow>
        {Object.entries<string>(storeCategoryLabels[list]).map(([code, label]) => (
          <ChoiceChip
            key={code}
            id={`${id}${code}`}
            label={label}
            selected={value.includes(code)}
            onClick={() => toggle(code)}
          />
        ))}
      </ChipRow>
    </MarkedGroup>
  );
}
