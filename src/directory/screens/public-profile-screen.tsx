import { MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { RefusedScreen } from '../../core/screens/refused-screen.tsx';
import { useReadOrRefusal } from '../../core/screens/use-read.ts';
import type { ProfileEditor } from '../profile-editor.ts';
import { PendingPointCard } from './pending-point-card.tsx';

const title = 'Tampil di aplikasi pelanggan';

/** How an outlet stands on the public map. Closes with true when something was changed. */
export function PublicProfileScreen({ outletId }: { outletId: string }) {
  const { answer: editor, refusal } = useReadOrRefusal(call.directory.loadProfileEditor, outletId);
  return editor ? <ProfileForm editor={editor} /> : <RefusedScreen title={title} refusal={refusal} />;
}

const ProfileForm = ({ editor }: { editor: ProfileEditor }) => (
  <Screen title={title}>
    <MaxWidthContainer maxWidth={720}>
      {editor.severalOutlets && <SectionHeader title={`Outlet: ${editor.outletName}`} />}
      <PendingPointCard locationId={editor.outletId} />
    </MaxWidthContainer>
  </Screen>
);
