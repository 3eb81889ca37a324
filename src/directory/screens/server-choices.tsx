import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';
import { RowList } from '../../screen_pieces/list-row.tsx';
import type { ServerReading } from '../../screen_pieces/use-server-read.ts';

interface ServerChoicesProps<Choice> {
  reading: ServerReading<Choice[]>;
  /** The stable key of what has gone wrong. */
  errorId: string;
  /** What it means that there is no answer. */
  note?: string;
  children: (choice: Choice) => ReactNode;
}

/** A list to choose from that only the server knows. */
export function ServerChoices<Choice>({ reading, errorId, note, children }: ServerChoicesProps<Choice>) {
  const { answer, failure, isAsking, askAgain } = reading;
  if (isAsking) return <CircularProgress sx={{ display: 'block', mx: 'auto', my: 4 }} />;
  if (answer?.length === 0) return <Typography sx={{ py: 2 }}>Tidak ditemukan</Typography>;
  if (answer) return <RowList>{answer.map(children)}</RowList>;
  return (
    <>
      <Typography color="error" data-testid={errorId} sx={{ whiteSpace: 'pre-line', py: 1 }}>
        {failure}
        {note && `\n${note}`}
      </Typography>
      <Button onClick={askAgain}>Coba lagi</Button>
    </>
  );
}
