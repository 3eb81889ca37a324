/*
 * Lets one outlet's public profile be edited in a form and saved to the server.
 * PublicProfileScreen loads the editor and mounts ProfileForm only once there is one, so that the
 * form starts from loaded values. The cards and field groups below share that one form object: the
 * fields write into it, while the preview and the listing status follow its current values before
 * anything is saved. Saving turns the fields back into a profile, sends it, shows a message and
 * closes the screen with whether anything changed.
 */
import ExpandLess from '@mui/icons-material/ExpandLess';
import ExpandMore from '@mui/icons-material/ExpandMore';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader, useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import type { ProfileEditor } from '../profile-editor.ts';
import { type ProfileFields, profileFields, profileFromFields, profileProblems } from '../profile-fields.ts';
import { CodeChips } from './code-chips.tsx';
import { ListingReview, ListingStatus } from './listing-status.tsx';
import { PendingPointCard } from './pending-point-card.tsx';
import { ProfileCategoryFields } from './profile-category-fields.tsx';
import { ProfileListingCard } from './profile-listing-card.tsx';
import { moreFields, ProfileMoreFields } from './profile-more-fields.tsx';
import { ProfilePlaceFields } from './profile-place-fields.tsx';
import { ProfilePreviewCard } from './profile-preview-card.tsx';
import { PublicPrices } from './public-prices.tsx';

const title = 'Tampil di aplikasi pelanggan';

/** How an outlet stands on the public map. Closes with true when something was changed. */
export function PublicProfileScreen({ outletId }: { outletId: string }) {
  const { answer: editor, refusal } = useReadOrRefusal(call.directory.loadProfileEditor, outletId);
  return editor ? <ProfileForm editor={editor} /> : <RefusedScreen title={title} refusal={refusal} />;
}

function ProfileForm({ editor }: { editor: ProfileEditor }) {
  const { outletId, profile } = editor;
  const close = useClose<boolean>();
  const { showMessage } = useFeedback();
  // The right alone doesn't show the prices: the outlet must also be listed in the form or in the
  // loaded profile. Somebody who switches the listing off therefore still sees them until the
  // screen closes.
  const managesCatalog = useMay('catalog.manage');
  const [showsMore, setShowsMore] = useState(false);
  const save = async (fields: ProfileFields) => {
    // The loaded profile goes into the conversion along with the fields, and the address is handed
    // over separately. Should the call reject, neither the message nor the close below runs, and
    // the screen stays open.
    const isChanged = await call.directory.saveMapProfile(outletId, profileFromFields(fields, profile), fields.address);
    // The text compares the loaded profile with the saved fields. An outlet that was unlisted and
    // still is gets the hint to switch the listing on, unless it is a warehouse or may not be
    // listed.
    showMessage(isChanged ? savedText(editor, fields) : 'Tidak ada perubahan');
    close(isChanged);
  };
  const form = useForm(profileFields(editor), save, {
    draft: `public-profile-${outletId}`,
    check: (fields) => {
      const problems = profileProblems(fields, editor);
      // The additional fields are mounted only while they are expanded, so a problem in one of
      // them would be counted but not seen. This only ever opens them; closing is left to the
      // button.
      if (moreFields.some((name) => name in problems)) setShowsMore(true);
      return problems;
    },
  });
  // The note with the count appears from two problems on. A single one is left to the mark at its
  // field.
  const { values, problemCount } = form;

  return (
    <FormScreen
      title={title}
      form={form}
      submitId="pp-save"
      maxWidth={720}
      note={
        problemCount > 1 && (
          <Typography role="alert" color="error">
            Periksa {problemCount} isian yang ditandai merah
          </Typography>
        )
      }
    >
      <Stack data-testid="pp-list" sx={{ gap: 2 }}>
        <ListingReview outletId={outletId} />
        {editor.severalOutlets && <SectionHeader title={`Cabang: ${editor.outletName}`} />}
        <PendingPointCard locationId={outletId} onApproved={() => form.forget(['location'])} />
        <ProfileListingCard form={form} editor={editor} />
        <ProfilePreviewCard fields={values} editor={editor} />
        <ListingStatus outletId={outletId} isListed={values.listed} />
        <SectionHeader title="Wajib untuk tampil" />
        <ProfileCategoryFields form={form} />
        <ProfilePlaceFields form={form} />
        <SectionHeader title="Cara melayani" />
        <CodeChips list="serviceModes" id="pp-mode-" {...form.choice('serviceModes')} lineId="pp-error-serviceModes" />
        {managesCatalog && (values.listed || profile.listed) && <PublicPrices />}
        <Button
          fullWidth
          data-testid="pp-more"
          aria-expanded={showsMore}
          endIcon={showsMore ? <ExpandLess /> : <ExpandMore />}
          onClick={() => setShowsMore(!showsMore)}
        >
          {showsMore ? 'Sembunyikan isian tambahan' : 'Lengkapi profil (nama tampil, kontak, fasilitas, …)'}
        </Button>
        {showsMore && <ProfileMoreFields form={form} editor={editor} />}
      </Stack>
    </FormScreen>
  );
}

/** Who fills everything in may take that for being on the map. Who has just left it knows. */
const savedText = ({ profile, outletType, mayList }: ProfileEditor, { listed }: ProfileFields): string =>
  listed || profile.listed || !mayList || outletType === 'WAREHOUSE'
    ? 'Profil peta disimpan'
    : 'Profil peta disimpan. Belum tampil: nyalakan "Tampilkan di peta Kovani".';
