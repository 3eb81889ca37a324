/*
 * Lets the form hold a day until which the outlet is closed, plus a note about it. The form's
 * tempClosedUntil decides what is drawn: with null there is one button that opens the date picker,
 * and with a day there is also a button to open again and a field for the note. Nothing is saved
 * here; each choice only goes into the form.
 */
import Event from '@mui/icons-material/EventOutlined';
import Button from '@mui/material/Button';
import { SectionHeader } from 'kovani_mobile_ui';
import { useDatePicker } from '../../screen_pieces/date-picker.tsx';
import { comingDays } from '../../screen_pieces/day-field.tsx';
import { ChipRow } from '../../screen_pieces/filters.tsx';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import { isClosedForNow } from '../../store/outlet-text.ts';
import { profileLimits } from '../validate-profile.ts';
import { markOf, type ProfileFormProps, ProfileTextField } from './profile-form.tsx';

/** Until when the outlet is closed, such as over the holidays. */
export function ProfileClosingFields({ form }: ProfileFormProps) {
  const { tempClosedUntil } = form.values;
  const { pickDate } = useDatePicker();
  const pick = async () => {
    // The picker opens on the stored day only while isClosedForNow accepts it. Otherwise, as with
    // null, it opens on the last of the coming 7 days. The range from comingDays(366) is spread
    // into the same options.
    const day = await pickDate({
      title: 'Tutup mulai sekarang sampai',
      initial: isClosedForNow(tempClosedUntil) ? tempClosedUntil : comingDays(7).last,
      ...comingDays(366),
    });
    // Leaving the picker without a day keeps the old value; reopening the outlet is done by the
    // other button, which writes null.
    if (day) form.change({ tempClosedUntil: day });
  };
  return (
    <>
      <SectionHeader title="Tutup sementara" />
      <MarkedGroup {...markOf(form, 'tempClosedUntil')}>
        <ChipRow>
          <Button variant="outlined" startIcon={<Event />} data-testid="pp-closed-until" onClick={pick}>
            {tempClosedUntil ? `Tutup s/d ${tempClosedUntil}` : 'Tidak tutup'}
          </Button>
          {tempClosedUntil && <Button onClick={() => form.change({ tempClosedUntil: null })}>Buka lagi</Button>}
        </ChipRow>
      </MarkedGroup>
      {tempClosedUntil && (
        <ProfileTextField
          form={form}
          name="tempClosedNote"
          id="pp-closed-note"
          label="Catatan"
          placeholder="mis. Libur Lebaran"
          maxLength={profileLimits.tempClosedNoteMax}
        />
      )}
    </>
  );
}
