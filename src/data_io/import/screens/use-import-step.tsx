import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { validationError } from '../../../core/errors.ts';
import { chooseFile } from '../../../platform/browser/choose-file.ts';
import { call } from '../../../screen_pieces/call.ts';
import { useAction } from '../../../screen_pieces/use-action.ts';
import { useLongAction } from '../../../screen_pieces/use-long-action.ts';
import type { ColumnChoice } from '../columns/column-choice.ts';
import type { ImportResult } from '../import-run.ts';
import type { ImportStep } from '../import-steps.ts';
import { ColumnMappingScreen } from './column-mapping-screen.tsx';
import { changeMapping, ImportPreviewScreen } from './import-preview-screen.tsx';

const largestFile = 20_000_000;

/** The whole road of one file: choosing it, pairing its columns, looking at its rows, saving them. */
export function useImportStep() {
  const { push } = useNavigator();
  const [runningStep, setRunningStep] = useState<ImportStep | null>(null);
  const reading = useAction(async (file: File) => {
    if (file.size > largestFile) throw validationError('File terlalu besar (maks. 20 MB). Bagi menjadi beberapa file');
    return new Uint8Array(await file.arrayBuffer());
  });
  const preparing = useLongAction(call.dataIo.prepareImportBatch);
  const remembering = useAction(call.dataIo.rememberImportColumns);

  const importFile = async (step: ImportStep, file: File): Promise<void> => {
    const bytes = await reading.run(file);
    let batch = bytes && (await preparing.run(step, file.name, bytes));
    let asksForPairs = batch?.needsReview === true;
    while (batch) {
      if (asksForPairs) {
        const choice = await push<ColumnChoice>(<ColumnMappingScreen batch={batch} />);
        if (!choice) return;
        batch = { ...batch, choice, choiceNote: null };
        await remembering.run({ step, choice, sheet: { headers: batch.sheet.headers } });
      }
      const outcome = await push<ImportResult | typeof changeMapping>(<ImportPreviewScreen batch={batch} />);
      if (outcome !== changeMapping) return;
      asksForPairs = true;
    }
  };

  return {
    runningStep,
    run: async (step: ImportStep) => {
      // Older browsers don't tell when nothing was chosen: until there is a file, another tap must work.
      const file = await chooseFile();
      if (!file) return;
      setRunningStep(step);
      await importFile(step, file).finally(() => setRunningStep(null));
    },
  };
}
