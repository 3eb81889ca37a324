import FormHelperText from '@mui/material/FormHelperText';
import type { ReactNode } from 'react';

interface MarkedGroupProps {
  error?: boolean;
  helperText?: string;
  /** The stable key of the line below. */
  lineId?: string;
  children?: ReactNode;
}

/** Buttons, chips or rows that together are one field: a form marks them like any other, and takes the user there. */
export const MarkedGroup = ({ error = false, helperText, lineId, children }: MarkedGroupProps) => (
  <div aria-invalid={error} tabIndex={-1}>
    {children}
    {helperText && (
      <FormHelperText error={error} data-testid={lineId}>
        {helperText}
      </FormHelperText>
    )}
  </div>
);
