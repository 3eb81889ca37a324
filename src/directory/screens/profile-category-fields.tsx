/*
 * Edits the business category of an outlet's profile: one group, and within it an ordered list of
 * types whose first entry is the main one. Nothing is kept here; every tap goes through
 * `form.change`, and the fields are drawn again from the form's values. The types appear once a
 * group is chosen, and the group "lainnya" adds a field for suggesting a category. Changing the
 * group has consequences for both lists of types, so it has a handler of its own.
 */
import Delete from '@mui/icons-material/DeleteOutlined';
import Star from '@mui/icons-material/Star';
import StarOutline from '@mui/icons-material/StarBorder';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { categoryGroups, categoryLabel, typeEntryByCode } from '../categories/categories.ts';
import { profileLimits } from '../validate-profile.ts';
import { usePickMainTypes } from './business-type-picker.tsx';
import { markOf, type ProfileFormProps, ProfileTextField } from './profile-form.tsx';

/** What kind of business it is. */
export function ProfileCategoryFields({ form }: ProfileFormProps) {
  const { group, extraTypes } = form.values;
  const changeGroup = (chosen: string) => {
    // Picking the current group again must not count as a change, or the types chosen so far would
    // be lost.
    if (chosen === group) return;
    // Types of the new group can now be chosen as main types, so they leave the extra ones. A code
    // without an entry has no group to compare and therefore stays.
    const others = extraTypes.filter((code) => typeEntryByCode(code)?.group !== chosen);
    // The main types belonged to the old group, so they are emptied in the same change as the
    // group. Done apart, the form would for a moment hold types that don't fit their group.
    form.change({ group: chosen, types: [], extraTypes: others });
  };
  return (
    <>
      <SelectField
        id="pp-group"
        label="Kategori usaha"
        options={categoryGroups.map(({ code, label }) => ({ id: code, name: label }))}
        {...form.choice('group')}
        lineId="pp-error-group"
        onChange={changeGroup}
      />
      {group && <MainTypes form={form} group={group} />}
      {group === 'lainnya' && (
        <ProfileTextField
          form={form}
          name="categorySuggestion"
          id="pp-suggestion"
          label="Usulan kategori"
          hint="Tulis jenis usaha Anda, Kovani akan menambahkannya ke daftar"
          maxLength={profileLimits.categorySuggestionMax}
        />
      )}
    </>
  );
}

/**
 * Rendered only with a group that isn't empty, which is why it takes `group` as a plain string
 * next to the form.
 */
function MainTypes({ form, group }: ProfileFormProps & { group: string }) {
  const { types } = form.values;
  const pickTypes = usePickMainTypes();
  // The hint about the star appears from two types on, because a single type is the main one
  // anyway.
  return (
    <MarkedGroup {...markOf(form, 'types')}>
      <Typography sx={{ fontWeight: 600 }}>Jenis usaha</Typography>
      <Typography variant="body2" color="textSecondary">
        {types.length < 2 ? 'Boleh lebih dari satu.' : 'Yang pertama tampil di kartu. Ketuk ★ untuk menjadikan utama.'}
      </Typography>
      <List disablePadding>
        {types.map((code, place) => {
          // Serves both buttons of the row. With a, b, c, the star on c puts it in front of the
          // others and gives c, a, b, while deleting a leaves b, c and so makes b the main type.
          // Being main is nothing but the first place. The picker keeps earlier choices in front
          // and in order, so adding types there doesn't change which one is main.
          const others = types.filter((other) => other !== code);
          return (
            <ListItem
              key={code}
              data-testid={`pp-type-${code}`}
              secondaryAction={
                <IconButton edge="end" aria-label="Hapus" onClick={() => form.change({ types: others })}>
                  <Delete />
                </IconButton>
              }
            >
              <ListItemIcon sx={{ minWidth: 56 }}>
                {place === 0 ? (
                  <Star color="warning" titleAccess="Utama" sx={{ m: 1.5 }} />
                ) : (
                  <IconButton
                    aria-label="Jadikan utama"
                    data-testid={`pp-main-${code}`}
                    onClick={() => form.change({ types: [code, ...others] })}
                  >
                    <StarOutline />
                  </IconButton>
                )}
              </ListItemIcon>
              <ListItemText primary={categoryLabel(code)} secondary={place === 0 && 'Utama (tampil di kartu)'} />
            </ListItem>
          );
        })}
      </List>
      <Button
        variant="outlined"
        data-testid="pp-pick-types"
        onClick={() => pickTypes(group, types, (chosen) => form.change({ types: chosen }))}
        sx={{ mt: 1 }}
      >
        {types.length === 0 ? 'Pilih jenis usaha' : 'Ubah jenis usaha'}
      </Button>
    </MarkedGroup>
  );
}
