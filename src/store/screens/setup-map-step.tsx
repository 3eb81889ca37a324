/*
 * Asks whether a new store wants to be on the public map and, on yes, collects what the map needs.
 * It keeps no state: each answer is read from the form passed in and written back through it, so
 * the wizard that owns the form submits and checks them with its other fields. Region, map point
 * and ways of serving may stay empty here. The category decides which business types can be
 * picked, so the two are changed together.
 */
import Delete from '@mui/icons-material/DeleteOutlined';
import Place from '@mui/icons-material/PlaceOutlined';
import Button from '@mui/material/Button';
import Chip from '@mui/material/Chip';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { categoryGroups, categoryLabel } from '../../directory/categories/categories.ts';
import { type MapAnswers, workshopGroup } from '../../directory/new-store-on-map.ts';
import { usePickMainTypes } from '../../directory/screens/business-type-picker.tsx';
import { CodeChips } from '../../directory/screens/code-chips.tsx';
import { MapPointField } from '../../directory/screens/map-point-field.tsx';
import { RegionSearchField } from '../../directory/screens/region-search-field.tsx';
import { RadioRows } from '../../screen_pieces/fields.tsx';
import { IconRow } from '../../screen_pieces/icon-row.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';

/**
 * Puts the yes or no beside the answers themselves, so that one form holds both.
 */
export interface MapStepFields extends MapAnswers {
  showsOnMap: boolean;
}

interface MapStepProps {
  form: Form<MapStepFields>;
}

/** Offers a new store its place on the public map. */
export function SetupMapStep({ form }: MapStepProps) {
  const title = 'Ingin promosi Gratis dan display usaha kamu di peta?';
  // Answering "later" changes this flag alone. The map fields disappear from the screen, but what
  // was entered in them stays in the form and is back after another "yes".
  const { showsOnMap } = form.values;
  return (
    <>
      <SectionHeader title={title} />
      <Typography variant="body2" color="textSecondary">
        Nama, kategori, jam buka, dan lokasi cabang ini akan bisa dilihat calon pelanggan di aplikasi dan website
        Kovani.
      </Typography>
      <RadioRows
        label={title}
        options={[
          { value: 'yes', id: 'map-yes', label: 'Ya, tampilkan' },
          {
            value: 'later',
            id: 'map-later',
            label: 'Nanti saja',
            hint: 'Bisa dinyalakan kapan saja di Pengaturan → Profil usaha & struk',
          },
        ]}
        value={showsOnMap ? 'yes' : 'later'}
        onChange={(answer) => form.change({ showsOnMap: answer === 'yes' })}
      />
      {showsOnMap && <MapFields form={form} />}
    </>
  );
}

/**
 * Another category empties the chosen types, which belonged to the former one. The workshop group
 * is the exception: it hands both fields to form.forget instead of storing an empty list. The
 * category's own onChange must stay below the spread of form.choice, as the later prop wins; above
 * it, types of the old category could be left behind.
 */
function MapFields({ form }: MapStepProps) {
  // Null until a region is found, and null again after the delete button; the row with its label
  // shows only in between.
  const { place } = form.values;
  return (
    <>
      <SelectField
        id="map-group"
        label="Kategori usaha"
        options={categoryGroups.map(({ code, label }) => ({ id: code, name: label }))}
        {...form.choice('group')}
        onChange={(group) =>
          group === workshopGroup ? form.forget(['group', 'types']) : form.change({ group, types: [] })
        }
      />
      <BusinessTypes form={form} />
      <Topic title="Wilayah">
        <RegionSearchField
          id="map-region-search"
          countryCode="ID"
          onSelected={(found) => form.change({ place: found })}
        />
        {place && (
          <IconRow
            icon={<Place />}
            actions={
              <IconButton aria-label="Hapus wilayah" onClick={() => form.change({ place: null })}>
                <Delete />
              </IconButton>
            }
          >
            {place.label}
          </IconRow>
        )}
      </Topic>
      <Topic title="Titik lokasi">
        <MapPointField
          id="map"
          countryCode="ID"
          hint='Sedang di toko? Tekan "Pakai lokasi saat ini". Boleh dikosongkan dan diisi nanti.'
          {...form.choice('location')}
        />
      </Topic>
      <Topic title="Cara melayani">
        <CodeChips list="serviceModes" id="map-mode-" {...form.choice('serviceModes')} />
      </Topic>
      <Typography variant="body2" color="textSecondary">
        Yang belum lengkap bisa diisi nanti. Usaha tampil di peta setelah kategori, wilayah, dan titik lokasi terisi.
      </Typography>
    </>
  );
}

/** Closer together than the parts of the wizard: this is one of them. */
const Topic = ({ title, children }: { title: string; children: ReactNode }) => (
  <Stack component="section" sx={{ gap: 1.5 }}>
    <Typography component="h3" sx={{ fontWeight: 600 }}>
      {title}
    </Typography>
    {children}
  </Stack>
);

/**
 * Shows a chip for each chosen code and opens the picker to change them. The red line under an
 * empty list is a notice only: checkFields in the wizard has no rule for types, so it does not
 * hold up creating the store.
 */
function BusinessTypes({ form }: MapStepProps) {
  const { group, types } = form.values;
  // The picker starts from the current group and types, and its callback replaces the whole list
  // rather than adding to it.
  const pickTypes = usePickMainTypes();
  return (
    <div>
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
        {types.map((code) => (
          <Chip key={code} label={categoryLabel(code)} />
        ))}
        <Button
          size="small"
          data-testid="map-pick-types"
          onClick={() => pickTypes(group, types, (chosen) => form.change({ types: chosen }))}
        >
          {types.length === 0 ? 'Pilih jenis usaha' : 'Ubah jenis'}
        </Button>
      </Stack>
      {types.length === 0 && <Typography color="error">Pilih minimal satu jenis usaha</Typography>}
    </div>
  );
}
