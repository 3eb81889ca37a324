import { useNavigator } from 'kovani_mobile_ui';
import type { ComponentType } from 'react';
import { StatusCardGrid } from '../../screen_pieces/status-cards.tsx';
import { type OpenedColumn, WorkshopBoardScreen } from './workshop-board-screen.tsx';

interface BoardCount {
  id: string;
  label: string;
  icon: ComponentType;
  count: number;
  /** The column that a tap opens; without one it is the first. */
  opened?: OpenedColumn;
  /** Nobody should have to wait here. */
  isUrgent?: boolean;
}

/** How many vehicles stand where in the workshop; a tap shows them on the board. */
export function BoardCounts({ counts }: { counts: readonly BoardCount[] }) {
  const { push } = useNavigator();
  return (
    <StatusCardGrid
      cards={counts.map(({ id, label, icon, count, opened, isUrgent = false }) => ({
        id,
        label,
        icon,
        value: String(count),
        alert: isUrgent && count > 0,
        open: () => push(<WorkshopBoardScreen opened={opened} />),
      }))}
    />
  );
}
