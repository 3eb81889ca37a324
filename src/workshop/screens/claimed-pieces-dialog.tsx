import { useClose } from 'kovani_mobile_ui';
import { parseQtyMilli } from '../../catalog/quantities.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { ClaimableLine } from '../warranty/claimable-lines.ts';
import { requireClaimable } from '../warranty/claimed-pieces.ts';

/** Asks how many of several pieces are claimed; closes with thousandths, by line. */
export function ClaimedPiecesDialog({ lines }: { lines: readonly ClaimableLine[] }) {
  const close = useClose<Record<string, number>>();
  const one: Record<string, string> = Object.fromEntries(lines.map(({ id }) => [id, '1']));
  const form = useForm(one, (typed) =>
    close(
      Object.fromEntries(
        lines.map(({ id, pieces }) => [id, requireClaimable(parseQtyMilli(typed[id] ?? ''), pieces * 1000, id)]),
      ),
    ),
  );
  return (
    <FormDialog form={form} title="Berapa yang diklaim?" submitLabel="Buat klaim" submitId="claim-pieces-ok">
      {lines.map(({ id, description, pieces }, index) => (
        <DecimalField
          key={id}
          label={description}
          autoFocus={index === 0}
          {...form.field(id, `Dari ${pieces} yang dijual`)}
          data-testid={`claim-pieces-${id}`}
        />
      ))}
    </FormDialog>
  );
}
