import Box from '@mui/material/Box';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import type { ComponentProps } from 'react';
import { DecimalField } from '../../screen_pieces/fields.tsx';

interface QuantityRowProps extends ComponentProps<typeof DecimalField> {
  name: string;
  details: string;
}

/** Some goods and how much of them is meant. What is wrong with that stands below their name, where there is room. */
export const QuantityRow = ({ name, details, helperText, ...field }: QuantityRowProps) => (
  <Stack direction="row" sx={{ alignItems: 'center', gap: 1, px: 2, py: 1, borderBottom: 1, borderColor: 'divider' }}>
    <ListItemText
      primary={name}
      secondary={
        <>
          {details}
          <Box component="span" sx={{ display: 'block', color: 'error.main' }}>
            {helperText}
          </Box>
        </>
      }
    />
    <DecimalField size="small" {...field} sx={{ width: 120, flexShrink: 0 }} />
  </Stack>
);
