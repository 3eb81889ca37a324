/*
 * Shows the region search in a dialog and closes it with the tapped region: close itself is the
 * search field's callback, so the pick arrives unchanged.
 */
import { useClose } from 'kovani_mobile_ui';
import type { RegionPick } from '../regions/region-pick.ts';
import { PickerDialog } from './picker-dialog.tsx';
import { RegionSearchField } from './region-search-field.tsx';

/** Closes with a place in which the outlet serves. */
export function ServiceAreaPicker({ countryCode }: { countryCode: string }) {
  const close = useClose<RegionPick>();
  return (
    <PickerDialog title="Tambah area layanan">
      <RegionSearchField id="pp-area-search" countryCode={countryCode} onSelected={close} />
    </PickerDialog>
  );
}
