/*
 * Draws the maximum service distance and the list of areas the outlet serves. Areas are kept in
 * the form as a place and a name, where the place is a region code in Indonesia and an id
 * elsewhere. Adding goes through a dialog and removing through the chip itself. Areas without a
 * name have it looked up on the server, just for display; the form isn't changed by that.
 */
import Add from '@mui/icons-material/Add';
import Chip from '@mui/material/Chip';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { isIndonesia } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { ChipRow } from '../../screen_pieces/filters.tsx';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { useServerRead } from '../../screen_pieces/use-server-read.ts';
import { pickedPlace, type RegionPick } from '../regions/region-pick.ts';
import { profileLimits } from '../validate-profile.ts';
import { markOf, type ProfileFormProps } from './profile-form.tsx';
import { ServiceAreaPicker } from './service-area-picker.tsx';

/** How far the outlet goes to its customers. */
export function ProfileServiceAreaFields({ form }: ProfileFormProps) {
  const { serviceAreas, countryCode } = form.values;
  const { serviceAreasMax } = profileLimits;
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const isHome = isIndonesia(countryCode);
  // Returning an empty array drops an entry, so this filters and maps at once. In Indonesia,
  // places A without a name and B with one give just [A]; elsewhere the list is always empty.
  const unnamed = serviceAreas.flatMap(({ place, name }) => (isHome && name === null ? place : []));
  // Until there is an answer, or when it lacks a place, the chip falls back to the code itself, or
  // outside Indonesia to the first 6 characters of the id.
  const names = useServerRead(call.directory.nameRegions, unnamed).answer;

  const add = async () => {
    // Checked before the dialog opens, so nobody searches in vain. One area is added at a time, so
    // the list can reach the maximum but not pass it.
    if (serviceAreas.length >= serviceAreasMax) {
      showMessage(`Area layanan maksimal ${serviceAreasMax}`);
      return;
    }
    const pick = await showDialog<RegionPick>(<ServiceAreaPicker countryCode={countryCode} />);
    const found = pick && pickedPlace(pick);
    // A cancelled dialog and a pick without a usable code or id both end up as an empty string,
    // which the next line turns away.
    const place = (isHome ? found?.code : found?.id) ?? '';
    // The place must be unique: it is the chip's key, and removal filters by it. Picking an area
    // that is already there changes nothing.
    if (!pick || place === '' || serviceAreas.some((area) => area.place === place)) return;
    // The label is stored along with the place, so a fresh area shows its name at once and needs
    // no lookup.
    form.change({ serviceAreas: [...serviceAreas, { place, name: pick.label }] });
  };
  return (
    <>
      <SectionHeader title="Antar, jemput & panggilan" />
      <DecimalField
        label="Jarak layanan maksimal (km)"
        unit="km"
        {...form.field('serviceRadiusM', 'Kosongkan bila tanpa batas')}
        data-testid="pp-radius"
      />
      <MarkedGroup {...markOf(form, 'serviceAreas')}>
        <Typography sx={{ fontWeight: 600 }}>
          Area layanan ({serviceAreas.length}/{serviceAreasMax})
        </Typography>
        <Typography variant="body2" color="textSecondary" sx={{ mb: 1 }}>
          Kota / kecamatan yang dilayani. Pelanggan di dalam jarak atau area ini bisa memesan.
        </Typography>
        <ChipRow>
          {serviceAreas.map((area) => (
            <Chip
              key={area.place}
              data-testid={`pp-area-${area.place}`}
              label={area.name ?? names?.[area.place] ?? (isHome ? area.place : `Area ${area.place.slice(0, 6)}…`)}
              onDelete={() => form.change({ serviceAreas: serviceAreas.filter(({ place }) => place !== area.place) })}
              sx={{ maxWidth: 260 }}
            />
          ))}
          <Chip icon={<Add />} label="Tambah area" variant="outlined" data-testid="pp-add-area" onClick={add} />
        </ChipRow>
      </MarkedGroup>
    </>
  );
}
