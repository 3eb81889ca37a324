import Unsent from '@mui/icons-material/CloudOffOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { groupThousands } from '../../core/formats.ts';
import { NoticeCard } from '../../screen_pieces/home-pieces.tsx';
import type { LongUnsent } from '../sync-run.ts';
import { SyncSettingsScreen } from './sync-settings-screen.tsx';

/** Tells on everybody's first screen that changes wait for longer than usual, as `loadLongUnsent` tells. */
export function UnsentNotice({ count, isShutOut }: LongUnsent) {
  const { push } = useNavigator();
  return (
    <NoticeCard
      id="home-unsent"
      title={`${groupThousands(count)} perubahan belum terkirim`}
      text={`HP lain belum melihatnya. ${isShutOut ? 'Server tidak mengenal HP ini lagi.' : 'Periksa internet.'}`}
      icon={Unsent}
      open={() => push(<SyncSettingsScreen />)}
    />
  );
}
