/*
 * Draws the choice of where a staff member may work: a mode, its meaning in a sentence, and then
 * tick boxes for several outlets or a select for one. It holds no state of its own. Values are
 * read from the caller's form and changes go back into it, while the modes and outlets on offer
 * come from what the signed-in user can give.
 */
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import { type LocationRecord, outletLabel } from '../../core/outlets.ts';
import { CheckRow } from '../../screen_pieces/fields.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { GivableOutlets, OutletAccess } from '../outlet-access-mode.ts';

/**
 * Looked up by the form's accessMode, so each mode needs an entry here under the same key.
 */
const meanings = {
  ALL: 'Bisa bekerja di semua cabang, termasuk cabang yang dibuat nanti.',
  SELECTED: 'Hanya bisa masuk di perangkat cabang yang dicentang.',
  SINGLE: 'Hanya bisa masuk di perangkat cabang ini.',
};

interface OutletAccessFieldsProps {
  givable: GivableOutlets;
  /**
   * Asks for only three parts of a form, so a larger form that also holds a name and PINs can be
   * passed in.
   */
  form: Pick<Form<OutletAccess>, 'values' | 'change' | 'choice'>;
}

/** Where somebody may work, as far as the signed-in user can say. */
export function OutletAccessFields({ givable, form }: OutletAccessFieldsProps) {
  // Without allOutlets the mode ALL is not offered, but its meaning would still be shown for
  // somebody who already has it.
  const { outlets, allOutlets } = givable;
  // Ticking adds an id at the end and unticking filters it out: from a and b, unticking a leaves
  // b. A new array is made each time, so the form's present value is not altered in place.
  const { accessMode, locationIds } = form.values;
  const modes = { SELECTED: 'Cabang terpilih', SINGLE: 'Satu cabang' };
  return (
    <Stack sx={{ gap: 1.5 }}>
      <SectionHeader title="Akses cabang" />
      <ToggleChoice
        id="staff-access"
        options={allOutlets ? { ALL: 'Semua cabang', ...modes } : modes}
        {...form.choice('accessMode')}
      />
      <Typography variant="body2" color="textSecondary">
        {meanings[accessMode]}
      </Typography>
      {accessMode === 'SELECTED' && (
        <Card sx={{ px: 2, py: 1 }}>
          {outlets.map((outlet) => (
            <CheckRow
              key={outlet.id}
              id={`staff-branch-${outlet.code ?? outlet.id}`}
              label={labelOf(outlet)}
              checked={locationIds.includes(outlet.id)}
              onChange={(isTicked) =>
                form.change({
                  locationIds: isTicked ? [...locationIds, outlet.id] : locationIds.filter((id) => id !== outlet.id),
                })
              }
            />
          ))}
        </Card>
      )}
      {accessMode === 'SINGLE' && (
        <SelectField
          id="staff-single"
          label="Cabang"
          options={outlets.map((outlet) => ({ id: outlet.id, name: labelOf(outlet) }))}
          {...form.choice('outletId')}
        />
      )}
    </Stack>
  );
}

/**
 * An inactive outlet in the list can still be chosen; it is only marked.
 */
const labelOf = (outlet: LocationRecord): string => `${outletLabel(outlet)}${outlet.active ? '' : ' · Nonaktif'}`;
