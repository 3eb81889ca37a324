import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { RadioRows } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { CustomerView } from '../customer-view.ts';
import type { MergeCandidate, MergePair } from '../merge-dialog.ts';
import { candidateDetails, mergeSummary } from '../merge-texts.ts';

/** Folds two records of one person together, and closes with the one that goes on. */
export function MergeDialog({ customer }: { customer: CustomerView }) {
  const close = useClose<string>();
  const [search, setSearch] = useState('');
  const [other, setOther] = useState<MergeCandidate | null>(null);
  const [isOwnMain, setIsOwnMain] = useState(true);
  const pair: MergePair | null =
    other && (isOwnMain ? { mainId: customer.id, mergedId: other.id } : { mainId: other.id, mergedId: customer.id });
  const state = useRead(call.customers.loadMergeDialog, customer.id, search, pair);
  const form = useForm(
    {},
    async () => {
      if (!pair) return;
      const { mainId } = await call.customers.mergeWhenOnline(pair.mainId, pair.mergedId);
      close(mainId);
    },
    { savedText: 'Pelanggan digabungkan' },
  );

  const candidates = state?.candidates ?? [];
  // While another pair is on its way, what stands there is about the one before.
  const preview = state?.preview;
  const isShown =
    preview &&
    !('problem' in preview) &&
    preview.mainView.id === pair?.mainId &&
    preview.mergedView.id === pair.mergedId;
  return (
    <FormDialog
      form={form}
      title={`Gabungkan ${customer.name} dengan…`}
      submitLabel="Gabungkan"
      submitId="merge-confirm"
      isDangerous
      isReady={isShown === true}
    >
      <Typography>
        Untuk dua data pelanggan yang ternyata orang yang sama (mis. didaftarkan di dua kasir saat offline).
      </Typography>
      <SearchField id="merge-search" hint="Cari nama, no. HP, atau no. member" value={search} onChange={setSearch} />
      <RadioRows
        label="Pelanggan lain"
        options={candidates.map((candidate) => ({
          value: candidate.id,
          id: `merge-pick-${candidate.id}`,
          label: candidate.name,
          hint: candidateDetails(candidate),
        }))}
        value={other?.id ?? null}
        onChange={(id) => setOther(candidates.find((candidate) => candidate.id === id) ?? null)}
      />
      {state && candidates.length === 0 && (
        <Typography color="textSecondary">Tidak ada pelanggan lain yang cocok.</Typography>
      )}
      {other && (
        <div>
          <Typography sx={{ fontWeight: 600 }}>Data utama (yang dipakai seterusnya)</Typography>
          <RadioRows
            label="Data utama (yang dipakai seterusnya)"
            options={[
              { value: 'true', id: 'merge-main-true', label: `${customer.name} (data ini)` },
              { value: 'false', id: 'merge-main-false', label: other.name },
            ]}
            value={String(isOwnMain)}
            onChange={(value) => setIsOwnMain(value === 'true')}
          />
        </div>
      )}
      {preview && 'problem' in preview && <Typography color="error">{preview.problem}</Typography>}
      {isShown && (
        <Card variant="outlined">
          <CardContent component="ul" sx={{ m: 0, pl: 4 }}>
            {mergeSummary(preview).map((line) => (
              <li key={line}>{line}</li>
            ))}
          </CardContent>
        </Card>
      )}
    </FormDialog>
  );
}
