/*
 * Draws the optional part of the profile form, from the public name down to hiding the exact
 * address. It passes the same form to the smaller field components, so their edits all land in one
 * place. Some parts depend on other values: extra types on the group, the village on the area,
 * class formats on the chosen types. moreFields names the fields drawn here, also those inside the
 * smaller components, apart from hideExact; a field added here that can be marked wrong belongs in
 * that list too.
 */
import Add from '@mui/icons-material/Add';
import Chip from '@mui/material/Chip';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { isIndonesia } from '../../core/formats.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { ChipRow } from '../../screen_pieces/filters.tsx';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { categoryLabel, hasClassTypes } from '../categories/categories.ts';
import { publicDisplayName } from '../outlet-summary.ts';
import type { ProfileEditor } from '../profile-editor.ts';
import { profileLimits } from '../validate-profile.ts';
import { BusinessTypePicker } from './business-type-picker.tsx';
import { CodeChips } from './code-chips.tsx';
import { ProfileClosingFields } from './profile-closing-fields.tsx';
import { ProfileContactFields } from './profile-contact-fields.tsx';
import { markOf, type ProfileFormProps, ProfileTextField } from './profile-form.tsx';
import { ProfileServiceAreaFields } from './profile-service-area-fields.tsx';
import { ProfileVillageField } from './profile-village-field.tsx';

/** Fields that nobody has to fill in. When one of them is wrong, it must be in sight. */
export const moreFields = [
  'name',
  'description',
  'extraTypes',
  'landmark',
  'postalCode',
  'subarea',
  'serviceRadiusM',
  'serviceAreas',
  'classFormats',
  'amenities',
  'whatsapp',
  'social',
  'tempClosedUntil',
  'tempClosedNote',
];

/** What makes a listing richer, and isn't needed for it. */
export function ProfileMoreFields({ form, editor }: ProfileFormProps & { editor: ProfileEditor }) {
  // These values decide which parts appear. Extra types need a group other than 'lainnya', since
  // they are defined as coming from another group. The village needs an area to search in. For the
  // class formats, types and extraTypes are joined, so a type that was only added as an extra
  // counts as well.
  const { group, types, extraTypes, countryCode, area } = form.values;
  // Sets how a postal code is typed: at most 5 characters with a number keyboard in Indonesia, at
  // most 10 with a text keyboard elsewhere. Both only guide typing; they don't check a value that
  // is already in the form.
  const isHome = isIndonesia(countryCode);
  // The hint under the name passes `{ name: null }` on purpose: it shows what customers would read
  // if the field were left empty, whatever is typed in it now.
  return (
    <>
      <SectionHeader title="Lengkapi profil" />
      <ProfileTextField
        form={form}
        name="name"
        id="pp-name"
        label="Nama yang dilihat pelanggan"
        hint={`Kosong = ${publicDisplayName(editor, { name: null })}`}
        maxLength={profileLimits.nameMax}
      />
      <ProfileTextField
        form={form}
        name="description"
        id="pp-desc"
        label="Deskripsi singkat"
        placeholder="mis. Laundry kiloan 1 hari jadi"
        multiline
        maxLength={profileLimits.descriptionMax}
      />
      {group && group !== 'lainnya' && <ExtraTypes form={form} group={group} />}
      <ProfileTextField
        form={form}
        name="landmark"
        id="pp-landmark"
        label="Patokan"
        placeholder="mis. sebelah Indomaret, depan masjid"
        multiline
        maxLength={profileLimits.landmarkMax}
      />
      <ProfileTextField
        form={form}
        name="postalCode"
        id="pp-postal"
        label="Kode pos (opsional)"
        inputMode={isHome ? 'numeric' : 'text'}
        maxLength={isHome ? 5 : 10}
      />
      {area && <ProfileVillageField form={form} area={area} />}
      <ProfileServiceAreaFields form={form} />
      {hasClassTypes([...types, ...extraTypes]) && (
        <>
          <SectionHeader title="Format kelas" />
          <CodeChips
            list="classFormats"
            id="pp-class-"
            {...form.choice('classFormats')}
            lineId="pp-error-classFormats"
          />
        </>
      )}
      <SectionHeader title="Fasilitas" />
      <CodeChips list="amenities" id="pp-amenity-" {...form.choice('amenities')} />
      <ProfileContactFields form={form} phone={editor.phone} />
      <ProfileClosingFields form={form} />
      <SwitchRow
        id="pp-hide-exact"
        label="Sembunyikan alamat persis"
        hint="Untuk usaha di rumah: pelanggan hanya melihat perkiraan lokasi (± 200 m) dan wilayahnya."
        {...form.toggle('hideExact')}
      />
    </>
  );
}

/**
 * Lets the outlet add types from groups other than its own. The caller draws this only when a
 * group is chosen and it isn't 'lainnya', so `group` is always a real group to compare with.
 */
function ExtraTypes({ form, group }: ProfileFormProps & { group: string }) {
  // The codes serve as React keys and removal filters by code, so a code must not occur twice:
  // removing it would take out both.
  const { extraTypes } = form.values;
  const { showSheet } = useNavigator();
  const pick = async () => {
    // mayChoose turns down types of the outlet's own group and of 'lainnya'. The limit given to
    // the picker comes from profileLimits, but the 2 in the title and in the text below is written
    // out, so all three have to change together.
    const chosen = await showSheet<string[]>(
      <BusinessTypePicker
        title="Juga melayani (maks. 2, kelompok lain)"
        mayChoose={(type) => type.group !== group && type.group !== 'lainnya'}
        chosen={extraTypes}
        max={profileLimits.extraTypesMax}
      />,
    );
    // Closing the sheet without an answer leaves the types alone. An empty array is truthy, so
    // confirming with nothing chosen does clear them. The answer replaces the whole list, which is
    // why the current types are handed to the picker as `chosen`.
    if (chosen) form.change({ extraTypes: chosen });
  };
  return (
    <MarkedGroup {...markOf(form, 'extraTypes')}>
      <Typography sx={{ fontWeight: 600 }}>Juga melayani</Typography>
      <Typography variant="body2" color="textSecondary" sx={{ mb: 1 }}>
        Jenis usaha dari kelompok lain, maks. 2 (mis. laundry + cuci motor).
      </Typography>
      <ChipRow>
        {extraTypes.map((code) => (
          <Chip
            key={code}
            label={categoryLabel(code)}
            onDelete={() => form.change({ extraTypes: extraTypes.filter((other) => other !== code) })}
          />
        ))}
        <Chip icon={<Add />} label="Tambah" variant="outlined" data-testid="pp-pick-extra" onClick={pick} />
      </ChipRow>
    </MarkedGroup>
  );
}
