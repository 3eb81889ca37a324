import Unsent from '@mui/icons-material/CloudOffOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { groupThousands } from '../../core/formats.ts';
import { NoticeCard } from '../../screen_pieces/home-pieces.tsx';
import { SyncSettingsScreen } from './sync-settings-screen.tsx';

/** Tells on everybody's first screen that changes wait for longer than usual, as `countLongUnsent` counts them. */
export function UnsentNotice({ count }: { count: number }) {
  const { push } = useNavigator();
  if (count === 0) return null;
  return (
    <NoticeCard
      id="home-unsent"
      title={`${groupThousands(count)} perubahan belum terkirim`}
      text="HP lain belum melihatnya. Periksa internet."
      icon={Unsent}
      open={() => push(<SyncSettingsScreen />)}
    />
  );
}
