import Menu from '@mui/icons-material/MoreVert';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { type Choice, ChoiceSheet } from './choice-sheet.tsx';

interface MenuButtonProps {
  title: ReactNode;
  choices: readonly Choice<() => void>[];
  id: string;
}

/** What a screen offers besides its own content, in words: several icons in a row say nothing to who sees them first. */
export function MenuButton({ title, choices, id }: MenuButtonProps) {
  const { showSheet } = useNavigator();
  const openMenu = async () => {
    const action = await showSheet<() => void>(<ChoiceSheet title={title} choices={choices} />);
    action?.();
  };
  return (
    <IconButton color="inherit" aria-label="Menu" data-testid={id} onClick={openMenu}>
      <Menu />
    </IconButton>
  );
}
