import { Screen } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import type { OrderStatus } from '../../core/order-statuses.ts';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useNewWorkCheck } from '../../service_orders/screens/use-new-work.tsx';
import { useOrderNotices } from '../../service_orders/screens/use-order-notices.tsx';
import { type BoardCard, overdueCardCount, type WorkshopBoard } from '../workshop-board.ts';
import { type BoardColumn, BoardColumns } from './board-columns.tsx';
import { ServiceBoardCard } from './service-board-card.tsx';
import { useNextService } from './use-next-service.tsx';
import { usePartsCheck } from './use-parts-check.tsx';
import { useYesCheck } from './use-yes-check.tsx';

interface BoardScreenProps {
  title: string;
  /** Undefined until it has been read. */
  board: WorkshopBoard | undefined;
  columnsOf: (board: WorkshopBoard) => BoardColumn[];
  opened?: string | undefined;
  actions?: ReactNode;
  footer?: ReactNode;
  onMoved?: () => void;
}

/** Jobs in columns; a tap moves each on to the next. */
export function BoardScreen({ title, board, columnsOf, opened, actions, footer, onMoved }: BoardScreenProps) {
  const { changeStatusAndNotify } = useOrderNotices();
  const checkYes = useYesCheck();
  const mayBeReady = usePartsCheck();
  const checkNewWork = useNewWorkCheck();
  const askNextService = useNextService();
  // The board asks no more than it must: the work may have been what was advised last time.
  const isAdviceAnswered = async (orderId: string) => {
    const order = await call.workshop.loadServiceOrder(orderId);
    return order.road.openAdvice === null || askNextService(order);
  };
  const advance = useAction(async ({ id, status }: BoardCard, next: OrderStatus) => {
    const leftUndone = next === 'READY' ? await checkYes(id) : [];
    if (leftUndone === null) return;
    if (next === 'READY' && !((await mayBeReady(id)) && (await isAdviceAnswered(id)))) return;
    if (status === 'READY') await checkNewWork(id);
    else await changeStatusAndNotify(id, next, { leftUndone });
    // The next job has moved up to where the finger is: the second tap of a double tap isn't meant for it.
    await new Promise((resolve) => setTimeout(resolve, 400));
    onMoved?.();
  });
  const late = board ? overdueCardCount(board) : 0;
  return (
    <Screen title={late > 0 ? `${title} · ${late} terlambat` : title} actions={actions} footer={footer} fixed>
      {board && (
        <BoardColumns id="board" columns={columnsOf(board)} cardHeight={260} opened={opened}>
          {(card) => (
            <ServiceBoardCard card={card} onAdvance={advance.busy ? null : (next) => advance.run(card, next)} />
          )}
        </BoardColumns>
      )}
    </Screen>
  );
}
