import DialogTitle from '@mui/material/DialogTitle';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import type { ComponentType, ReactNode } from 'react';
import { RowList } from './list-row.tsx';

export interface Choice<Answer> {
  answer: Answer;
  icon: ComponentType;
  label: string;
  hint?: string | null;
  /** Stands at the end of the row, such as a price. */
  value?: string;
  /** The answer that holds already. */
  selected?: boolean;
  id?: string;
}

interface ChoiceSheetProps<Answer> {
  title: ReactNode;
  choices: readonly Choice<Answer>[];
}

/** Closes with the answer that was tapped. */
export function ChoiceSheet<Answer>({ title, choices }: ChoiceSheetProps<Answer>) {
  const close = useClose<Answer>();
  return (
    <>
      <DialogTitle sx={{ px: 2, pb: 0 }}>{title}</DialogTitle>
      <RowList disablePadding={false}>
        {choices.map(({ answer, icon: Icon, label, hint, value, selected, id }) => (
          <ListItemButton key={id ?? label} data-testid={id} selected={selected} onClick={() => close(answer)}>
            <ListItemIcon>
              <Icon />
            </ListItemIcon>
            <ListItemText primary={label} secondary={hint} />
            {value && <Typography sx={{ fontWeight: 700 }}>{value}</Typography>}
          </ListItemButton>
        ))}
      </RowList>
    </>
  );
}
