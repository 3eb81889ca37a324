import TextField, { type TextFieldProps } from '@mui/material/TextField';
import type { HTMLAttributes } from 'react';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { ProfileFields } from '../profile-fields.ts';

/** What the parts of the profile's screen get to work with. */
export interface ProfileFormProps {
  form: Form<ProfileFields>;
}

/** Marks a field that is no text; its line has a stable key. */
export const markOf = ({ mark }: Form<ProfileFields>, name: keyof ProfileFields) => ({
  ...mark(name),
  lineId: errorId(name),
});

const errorId = (name: string): string => `pp-error-${name}`;

interface ProfileTextFieldProps
  extends ProfileFormProps,
    Pick<TextFieldProps, 'label' | 'placeholder' | 'type' | 'multiline'> {
  name: Parameters<Form<ProfileFields>['field']>[0];
  /** The field's stable key. */
  id: string;
  hint?: string;
  maxLength?: number;
  inputMode?: HTMLAttributes<unknown>['inputMode'];
}

export function ProfileTextField({ form, name, id, hint, maxLength, inputMode, ...props }: ProfileTextFieldProps) {
  const { helperText, ...field } = form.field(name, hint);
  return (
    <TextField
      {...props}
      {...field}
      helperText={field.error ? <span data-testid={errorId(name)}>{helperText}</span> : helperText}
      slotProps={{ htmlInput: { 'data-testid': id, maxLength, inputMode, autoComplete: 'off' } }}
    />
  );
}
