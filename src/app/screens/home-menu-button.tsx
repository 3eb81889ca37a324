/*
 * Draws a menu button for a home screen that opens a sheet of choices and then runs the chosen
 * one.
 */
import Menu from '@mui/icons-material/MoreVert';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { type Choice, ChoiceSheet } from '../../core/screens/choice-sheet.tsx';

interface HomeMenuButtonProps {
  title: ReactNode;
  choices: readonly Choice<() => void>[];
}

/** What a home screen offers besides its own content. */
export function HomeMenuButton({ title, choices }: HomeMenuButtonProps) {
  const { showSheet } = useNavigator();
  const openMenu = async () => {
    // The answer is itself the function to run. Where the sheet gives none, the optional call does
    // nothing.
    const action = await showSheet<() => void>(<ChoiceSheet title={title} choices={choices} />);
    action?.();
  };
  return (
    <IconButton color="inherit" aria-label="Menu" data-testid="home-menu" onClick={openMenu}>
      <Menu />
    </IconButton>
  );
}
