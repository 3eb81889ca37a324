/*
 * A button that asks for a file format and then has the file made. The tap opens a sheet with the
 * formats that the caller allows; the answer goes with `wanted` to `makeFile`, run through the
 * hook for sharing files, whose busy state disables the button.
 */
import Export from '@mui/icons-material/FileDownloadOutlined';
import PlainTable from '@mui/icons-material/NotesOutlined';
import Document from '@mui/icons-material/PictureAsPdfOutlined';
import Table from '@mui/icons-material/TableChartOutlined';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import type { SharedFile } from '../platform/share.ts';
import type { Operation } from './call.ts';
import { type Choice, ChoiceSheet } from './choice-sheet.tsx';
import { useShareFile } from './use-share-file.ts';

/**
 * Each `answer` must equal its key: the sheet's answer is passed on as the format, and the type
 * given to `showSheet` doesn't check that. `satisfies` checks the shape while the literal answers
 * stay known.
 */
const formatChoices = {
  xlsx: { answer: 'xlsx', icon: Table, label: 'Ekspor Excel (.xlsx)' },
  csv: { answer: 'csv', icon: PlainTable, label: 'Ekspor CSV' },
  pdf: { answer: 'pdf', icon: Document, label: 'Ekspor PDF' },
} as const satisfies Record<string, Choice<string>>;

/**
 * One `Format` ties the formats offered to those that `makeFile` takes.
 */
interface ExportButtonProps<Wanted, Format extends keyof typeof formatChoices> {
  makeFile: Operation<[wanted: Wanted, format: Format], SharedFile>;
  wanted: Wanted;
  formats: readonly Format[];
}

/** Gives what a report shows as a file, in the format that its user chooses. */
export function ExportButton<Wanted, Format extends keyof typeof formatChoices>({
  makeFile,
  wanted,
  formats,
}: ExportButtonProps<Wanted, Format>) {
  const { showSheet } = useNavigator();
  const file = useShareFile(makeFile);
  const chooseFormat = async () => {
    const choices = formats.map((format) => formatChoices[format]);
    const format = await showSheet<Format>(<ChoiceSheet title="Ekspor" choices={choices} />);
    // A sheet closed without a choice gives nothing, and no file is made.
    if (format) await file.run(wanted, format);
  };
  return (
    <IconButton aria-label="Ekspor" disabled={file.busy} onClick={chooseFormat}>
      <Export />
    </IconButton>
  );
}
