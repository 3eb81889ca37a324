/*
 * Shows the switch that puts the outlet on the public map, the text about what becomes public, and
 * who may turn it on. The switch's position comes from the form, while the right to use it comes
 * from the editor. Turning it changes the form and then clears its marks; nothing is saved here.
 */
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { formatDayMonthTime } from '../../core/dates.ts';
import { publicSite } from '../../platform/browser/server-address.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { MarkedGroup } from '../../screen_pieces/marked-group.tsx';
import type { ProfileEditor } from '../profile-editor.ts';
import { markOf, type ProfileFormProps } from './profile-form.tsx';

/** Whether the public sees the outlet at all, and what that means. */
export function ProfileListingCard({ form, editor }: ProfileFormProps & { editor: ProfileEditor }) {
  const { profile, outletType, listedAt, mayList } = editor;
  const { listed } = form.values;
  // This looks at the editor's profile and not at the switch in the form. With mayList false and
  // profile.listed true, someone can switch it off and on again, as needsOwner stays false. With
  // both false the switch is locked and the line about the owner appears. Switching off is never
  // blocked, because `disabled` requires that the form's `listed` is false.
  const needsOwner = !mayList && !profile.listed;
  return (
    <Card sx={{ p: 2 }}>
      <MarkedGroup {...markOf(form, 'listed')}>
        <SwitchRow
          id="pp-listed"
          label="Tampilkan di peta Kovani"
          checked={listed}
          // What has become a warehouse can still be taken off the map.
          disabled={!listed && (needsOwner || outletType === 'WAREHOUSE')}
          onChange={(isListed) => {
            // The new value goes in first, then the marks go, since they were made for the old
            // position of the switch.
            form.change({ listed: isListed });
            // Much is needed only of what the public sees.
            form.unmark();
          }}
        />
      </MarkedGroup>
      <Typography variant="body2" color="textSecondary" data-testid="pp-consent-text" sx={{ mt: 0.5 }}>
        Nama, kategori, jam buka, lokasi, alamat, nomor WhatsApp, dan harga yang Anda tandai untuk cabang ini akan bisa
        dilihat siapa saja di aplikasi dan website Kovani ({publicSite}) dan bisa muncul di Google. Matikan kapan saja
        untuk menghapusnya dari Kovani.
      </Typography>
      {needsOwner && (
        <Typography data-testid="pp-owner-only" sx={{ mt: 1 }}>
          Hanya Pemilik yang bisa menyalakan "Tampilkan di peta Kovani"
        </Typography>
      )}
      {listed && listedAt && (
        <Typography variant="body2" sx={{ mt: 1 }}>
          Dinyalakan {formatDayMonthTime(listedAt)}
        </Typography>
      )}
    </Card>
  );
}
