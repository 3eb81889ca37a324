import ArrowDropDown from '@mui/icons-material/ArrowDropDown';
import RadioButtonChecked from '@mui/icons-material/RadioButtonChecked';
import RadioButtonUnchecked from '@mui/icons-material/RadioButtonUnchecked';
import Storefront from '@mui/icons-material/Storefront';
import Button from '@mui/material/Button';
import { useNavigator } from 'kovani_mobile_ui';
import { type LocationRecord, outletLabel } from '../../core/outlets.ts';
import type { ScreenSession } from '../../core/session.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';

interface BranchFilterProps {
  /** Null for this device's outlet, "ALL" for all that the user sees, else the id of one. */
  value: string | null;
  onChange: (value: string | null) => void;
}

/** So that a title bar doesn't grow each time that its screen opens. Who signs in next may see other outlets. */
const choicesOf = new WeakMap<ScreenSession, readonly LocationRecord[]>();

/** For the title bar of lists and reports. Takes no room where there is nothing to choose. */
export function BranchFilter({ value, onChange }: BranchFilterProps) {
  const session = useSession();
  const answer = useRead(call.store.listBranchChoices);
  if (answer) choicesOf.set(session, answer);
  const outlets = answer ?? choicesOf.get(session);
  const { showSheet } = useNavigator();
  if (!outlets?.length) return null;

  const choices = [
    { answer: null, label: 'Cabang HP ini' },
    { answer: 'ALL', label: 'Semua cabang' },
    ...outlets.map((outlet) => ({ answer: outlet.id, label: outletLabel(outlet) })),
  ].map((choice) => ({ ...choice, icon: choice.answer === value ? RadioButtonChecked : RadioButtonUnchecked }));
  const choose = async () => {
    const chosen = await showSheet<string | null>(<ChoiceSheet title="Pilih cabang" choices={choices} />);
    if (chosen !== undefined) onChange(chosen);
  };
  return (
    <Button
      data-testid="branch-filter"
      title="Pilih cabang"
      startIcon={<Storefront />}
      endIcon={<ArrowDropDown />}
      onClick={choose}
      sx={{ px: 1, overflowWrap: 'anywhere' }}
    >
      {chosenName(value, outlets)}
    </Button>
  );
}

function chosenName(value: string | null, outlets: readonly { id: string; name: string }[]): string {
  if (value === null) return 'Cabang ini';
  if (value === 'ALL') return 'Semua cabang';
  return outlets.find(({ id }) => id === value)?.name ?? 'Cabang';
}
