import Nobody from '@mui/icons-material/PersonOffOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { type Choice, ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';

/** `await pickMechanic(title)` gives an id, null for nobody yet, and undefined when the user has changed their mind. */
export function useMechanicPicker(): (title: string, currentId?: string | null) => Promise<string | null | undefined> {
  const { showSheet } = useNavigator();
  return async (title, currentId) => {
    const nobody: Choice<string | null> = { answer: null, icon: Nobody, label: 'Belum ditentukan' };
    const staff = (await call.workshop.workshopMechanics()).map(
      ({ id, name }): Choice<string | null> => ({
        answer: id,
        icon: Person,
        // No line begins with the dot.
        label: name.replace(' · ', '\u00a0· '),
        id: `mechanic-${name}`,
      }),
    );
    const choices = [nobody, ...staff].map((choice) => ({ ...choice, selected: choice.answer === currentId }));
    return showSheet<string | null>(<ChoiceSheet title={title} choices={choices} />);
  };
}
