import { Pane, useMayLeave, useNavigator, useWideLayout } from 'kovani_mobile_ui';
import { type ComponentType, type ReactNode, useCallback, useState } from 'react';
import { ScreenFrame } from './screen-frame.tsx';

export interface Detail {
  open: (id: string) => void;
  /** Empties the place beside the list. */
  close: () => void;
  /** Which one stands beside the list; null where each is a screen of its own. */
  openId: string | null;
  /** What `TwoPaneLayout` needs. */
  pane: { detail: ReactNode; placeholder: string };
}

/**
 * What a tap on a row opens: beside the list where there is room, else as the next screen. The screen needn't know
 * which; closing itself empties its place beside the list. What is typed there isn't lost to another row without a question,
 * also while the screen is too narrow to show it.
 */
export function useDetail(DetailScreen: ComponentType<{ id: string }>, placeholder: string): Detail {
  const { push } = useNavigator();
  const isWide = useWideLayout();
  const mayLeave = useMayLeave();
  const [chosenId, setChosenId] = useState<string | null>(null);
  const open = useCallback(
    async (id: string) => {
      if (isWide && id === chosenId) return;
      if (chosenId !== null && !(await mayLeave())) return;
      setChosenId(isWide ? id : null);
      if (!isWide) void push(<DetailScreen id={id} />);
    },
    [isWide, chosenId, mayLeave, push, DetailScreen],
  );
  const close = useCallback(() => setChosenId(null), []);
  const detail = chosenId !== null && (
    <Pane key={chosenId} onClose={close}>
      <ScreenFrame>
        <DetailScreen id={chosenId} />
      </ScreenFrame>
    </Pane>
  );
  return { open, close, openId: isWide ? chosenId : null, pane: { detail: detail || null, placeholder } };
}
