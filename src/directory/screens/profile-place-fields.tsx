/*
 * Draws the location part of the form: country, region, address and map point. The country comes
 * first because the region search and the map point both work with its code. Changing it empties
 * whatever hung on the old country, and picking a region then fills the region fields in one go.
 * ChosenRegion shows the result and the marks of those fields.
 */
import Place from '@mui/icons-material/PlaceOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { isIndonesia } from '../../core/formats.ts';
import { IconRow } from '../../screen_pieces/icon-row.tsx';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { regionSummaryText } from '../outlet-summary.ts';
import { countryName } from '../regions/country-name.ts';
import type { RegionPick } from '../regions/region-pick.ts';
import { CountryPicker } from './country-picker.tsx';
import { MapPointField } from './map-point-field.tsx';
import { markOf, type ProfileFormProps, ProfileTextField } from './profile-form.tsx';
import { RegionSearchField } from './region-search-field.tsx';

/** Where the outlet is, from the country down to the door. */
export function ProfilePlaceFields({ form }: ProfileFormProps) {
  const { countryCode } = form.values;
  const { showDialog } = useNavigator();
  const changeCountry = async () => {
    const chosen = await showDialog<string>(<CountryPicker />);
    // Cancelling, or choosing the same country again, must stop here; otherwise the chosen region
    // and service areas would be wiped for nothing.
    if (!chosen || chosen === countryCode) return;
    // The region fields and the service areas name places in the old country, so they are emptied
    // in the same change as the code. That way the form never holds a new country with an old
    // region.
    form.change({ countryCode: chosen, ...noRegion, serviceAreas: [] });
    form.unmark();
  };
  // Takes just these five fields out of the pick, which also carries others such as its label.
  // They are replaced together, so a village chosen earlier gives way to the pick's own subarea.
  const changeRegion = ({ region, city, area, subarea, timezone }: RegionPick) =>
    form.change({ region, city, area, subarea, timezone });
  // The search field has the country code as its key. A new country therefore mounts a fresh
  // field, and text or results kept from the old country are gone.
  return (
    <>
      <SectionHeader title="Wilayah" />
      <Stack
        direction="row"
        useFlexGap
        sx={{ flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between' }}
      >
        <Typography>Negara: {countryName(countryCode)}</Typography>
        <Button data-testid="pp-country" onClick={changeCountry}>
          Ganti negara
        </Button>
      </Stack>
      <div>
        <RegionSearchField
          key={countryCode}
          id="pp-region-search"
          countryCode={countryCode}
          onSelected={changeRegion}
        />
        <ChosenRegion form={form} />
      </div>
      <ProfileTextField
        form={form}
        name="address"
        id="pp-address"
        label="Alamat"
        placeholder="Jalan, nomor, RT/RW"
        multiline
      />
      <SectionHeader title="Titik lokasi" />
      <MapPointField
        id="pp"
        countryCode={countryCode}
        hint="Di Google Maps: tekan lama lokasi cabang → salin koordinat, atau Bagikan → Salin link"
        {...form.choice('location')}
      />
    </>
  );
}

/**
 * Has to list every field that changeRegion sets; one left out would survive a change of country.
 */
const noRegion = { region: null, city: null, area: null, subarea: null, timezone: null };

/**
 * These fields have no input of their own in this section, so ChosenRegion draws an empty
 * MarkedGroup for each, just to give its mark a place.
 */
const regionFields = ['countryCode', 'region', 'city', 'area', 'subarea', 'timezone'] as const;

function ChosenRegion({ form }: ProfileFormProps) {
  const { countryCode, timezone } = form.values;
  // With no summary the row is left out, but the marks below are still drawn, as a missing region
  // is just when they are needed. Outside Indonesia the row gets a second line with the time zone,
  // or with the text that it isn't known yet.
  const region = regionSummaryText(form.values);
  return (
    <>
      {region && (
        <Box sx={{ mt: 1 }}>
          <IconRow id="pp-region-chosen" icon={<Place />}>
            {isIndonesia(countryCode)
              ? region
              : `${region}\n${timezone ? `Zona waktu: ${timezone}` : 'Zona waktu belum diketahui'}`}
          </IconRow>
        </Box>
      )}
      {regionFields.map((name) => (
        <MarkedGroup key={name} {...markOf(form, name)} />
      ))}
    </>
  );
}
