import Button from '@mui/material/Button';
import { useClose } from 'kovani_mobile_ui';
import { amountFieldText } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { DecimalField, MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { CommissionRuleInput, CommissionRuleRow, CommissionScope } from '../commission-rules.ts';
import { type CommissionType, parseRuleValue } from '../rule-value.ts';
import type { RuleChoices } from '../rules-page.ts';
import { tradeWords } from '../trade-words.ts';

const { unit, group, item } = tradeWords;

const scopes: { id: CommissionScope; name: string }[] = [
  { id: 'ALL', name: 'Semua layanan' },
  { id: 'CATEGORY', name: `Satu ${group}` },
  { id: 'VARIANT', name: `Satu ${item}` },
];

const types: Readonly<Record<CommissionType, string>> = { PERCENT: 'Persen', AMOUNT: `Rp per ${unit}` };

const newRule: CommissionRuleInput = {
  staffUserId: null,
  scope: 'ALL',
  targetId: null,
  type: 'PERCENT',
  value: 0,
  active: true,
};

interface RuleDialogProps {
  /** Null for a new one. */
  rule: CommissionRuleRow | null;
  choices: RuleChoices;
}

export function RuleDialog({ rule, choices }: RuleDialogProps) {
  const close = useClose();
  const { showMessage } = useFeedback();
  const { staffUserId, scope, targetId, type, value, active } = rule ?? newRule;
  const known = { staffUserId, scope, targetId, type, active, value: rule ? valueText(type, value) : '' };
  const form = useForm(known, async (typed) => {
    const parsed = parseRuleValue(typed.value, typed.type) ?? -1;
    await call.commissions.saveCommissionRule(rule?.id ?? null, { ...typed, value: parsed });
    close();
    showMessage('Aturan komisi disimpan');
  });
  const { values } = form;
  const targets = { ALL: [], CATEGORY: choices.categories, VARIANT: choices.services }[values.scope];
  const hasTarget = values.scope === 'ALL' || targets.some(({ id }) => id === values.targetId);
  const remove = (ruleId: string) =>
    form.submit(async () => {
      await call.commissions.deleteCommissionRule(ruleId);
      close();
      showMessage('Aturan dihapus');
    });
  return (
    <FormDialog
      form={form}
      title={rule ? 'Ubah aturan komisi' : 'Aturan komisi baru'}
      submitLabel="Simpan"
      submitId="commission-rule-save"
      isReady={hasTarget && parseRuleValue(values.value, values.type) !== null}
      otherActions={
        rule && (
          <Button color="error" disabled={form.busy} onClick={() => remove(rule.id)} sx={{ mr: 'auto' }}>
            Hapus
          </Button>
        )
      }
    >
      <SelectField
        id="commission-rule-staff"
        label="Mekanik"
        options={[{ id: null, name: 'Semua mekanik' }, ...staffFor(rule, choices)]}
        {...form.choice('staffUserId')}
      />
      <SelectField
        id="commission-rule-scope"
        label="Berlaku untuk"
        options={scopes}
        value={values.scope}
        onChange={(chosen) => form.change({ scope: chosen, targetId: null })}
      />
      {values.scope !== 'ALL' && (
        <SelectField
          id="commission-rule-target"
          label={`Pilih ${values.scope === 'CATEGORY' ? group : item}`}
          options={targets}
          {...form.choice('targetId')}
        />
      )}
      <ToggleChoice
        id="commission-rule-type"
        options={types}
        value={values.type}
        onChange={(chosen) => form.change({ type: chosen, value: '' })}
      />
      {values.type === 'PERCENT' ? (
        <DecimalField data-testid="commission-rule-value" label="Komisi (%)" unit="%" {...form.field('value')} />
      ) : (
        <MoneyField data-testid="commission-rule-value" label="Komisi (Rp)" {...form.field('value')} />
      )}
      {rule && <SwitchRow label="Aktif" {...form.toggle('active')} />}
    </FormDialog>
  );
}

/** A rule of 0 says so: an empty field would look like one that was never filled in. */
const valueText = (type: CommissionType, value: number): string =>
  type === 'PERCENT' ? `${value / 100}` : amountFieldText(value) || '0';

/** Who has left still stands in the rule that was made for them. */
function staffFor(rule: CommissionRuleRow | null, { staff }: RuleChoices): RuleChoices['staff'] {
  const { staffUserId = null, staffName = null } = rule ?? {};
  if (staffUserId === null || staff.some(({ id }) => id === staffUserId)) return staff;
  return [...staff, { id: staffUserId, name: staffName ?? '-' }];
}
