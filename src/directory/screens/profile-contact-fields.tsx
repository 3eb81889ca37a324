/*
 * Draws the form's WhatsApp number and its social accounts. WhatsApp is a text field of its own,
 * with the outlet's phone number as placeholder when there is one. Instagram, TikTok and the
 * website live together in the one form value `social`, so they share a single mark and every edit
 * writes that whole object back.
 */
import InputAdornment from '@mui/material/InputAdornment';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { SectionHeader } from 'kovani_mobile_ui';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { markOf, type ProfileFormProps, ProfileTextField } from './profile-form.tsx';

/**
 * Each name must be a key of `social`, as it is used both to read the value and to write it. The
 * `as const` keeps the names as literal types, so that `social[name]` type-checks.
 */
const accounts = [
  { name: 'instagram', label: 'Instagram', id: 'pp-ig' },
  { name: 'tiktok', label: 'TikTok', id: 'pp-tiktok' },
] as const;

/**
 * Only decoration in front of the input: the sign doesn't become part of the value that goes into
 * the form.
 */
const atSign = <InputAdornment position="start">@</InputAdornment>;

/** How customers reach the outlet. */
export function ProfileContactFields({ form, phone }: ProfileFormProps & { phone: string | null }) {
  // Each change spreads this object first and then replaces one key. Without the spread, typing a
  // TikTok name would drop the Instagram name and the website.
  const { social } = form.values;
  return (
    <>
      <SectionHeader title="Kontak" />
      <ProfileTextField
        form={form}
        name="whatsapp"
        id="pp-wa"
        label="No. WhatsApp (bila beda dari telepon)"
        placeholder={phone ?? '0812-3456-7890'}
        type="tel"
      />
      <MarkedGroup {...markOf(form, 'social')}>
        <Stack sx={{ gap: 2 }}>
          {accounts.map(({ name, label, id }) => (
            <TextField
              key={name}
              label={label}
              value={social[name]}
              onChange={(event) => form.change({ social: { ...social, [name]: event.target.value } })}
              slotProps={{
                input: { startAdornment: atSign },
                htmlInput: { 'data-testid': id, autoCapitalize: 'none', autoComplete: 'off' },
              }}
            />
          ))}
          <TextField
            label="Website"
            placeholder="https://…"
            type="url"
            value={social.website}
            onChange={(event) => form.change({ social: { ...social, website: event.target.value } })}
            slotProps={{ htmlInput: { 'data-testid': 'pp-web', autoComplete: 'off' } }}
          />
        </Stack>
      </MarkedGroup>
    </>
  );
}
