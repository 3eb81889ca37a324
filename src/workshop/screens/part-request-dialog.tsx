import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

interface PartRequestDialogProps {
  orderId: string;
  /** Of the order, by name: what is missing may be among them. */
  parts: readonly string[];
}

/** For a mechanic who can't go on. */
export function PartRequestDialog({ orderId, parts }: PartRequestDialogProps) {
  const close = useClose();
  const form = useForm(
    { parts: '' },
    async ({ parts }) => {
      await call.workshop.requestPartsForOrder(orderId, parts);
      close();
    },
    { savedText: 'Order menunggu part' },
  );
  const typed = form.values.parts.split('\n').filter((line) => line.trim() !== '');
  const tap = (part: string) => {
    const others = typed.filter((line) => line !== part);
    form.change({ parts: (others.length < typed.length ? others : [...typed, part]).join('\n') });
  };
  return (
    <FormDialog form={form} title="Minta part" submitLabel="Kirim" submitId="parts-save">
      {parts.length > 0 && (
        <ChipRow>
          {parts.map((part) => (
            <ChoiceChip
              key={part}
              id={`parts-${part}`}
              label={part}
              selected={typed.includes(part)}
              onClick={() => tap(part)}
            />
          ))}
        </ChipRow>
      )}
      <TextField
        label="Part yang dibutuhkan"
        placeholder="mis. Kampas rem depan Vario 1 set"
        autoFocus
        multiline
        {...form.field('parts', 'Satu part per baris')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'parts-text' } }}
      />
    </FormDialog>
  );
}
