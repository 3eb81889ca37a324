import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import type { CustomerView } from '../customer-view.ts';

interface PhoneTakenProps {
  owner: CustomerView;
  /** What becomes of it, where nothing keeps the user from going on. */
  consequence?: string;
  /** What to do with the customer who has the number; left out where there is nothing to do. */
  action?: { label: string; run: () => void };
}

/** Warns while a number is typed that it is another customer's. */
export const PhoneTaken = ({ owner, consequence, action }: PhoneTakenProps) => (
  <Alert ref={showFully} severity="warning" variant="outlined" icon={false} data-testid="phone-taken">
    Nomor ini sudah dipakai pelanggan <strong>{owner.name}</strong>
    {owner.memberNo && ` · ${owner.memberNo}`}
    {owner.phone && ` (${owner.phone})`}
    {consequence && `. ${consequence}`}
    {action && (
      <Box sx={{ mt: 1 }}>
        <Button variant="outlined" data-testid="phone-taken-use" onClick={action.run}>
          {action.label}
        </Button>
      </Box>
    )}
  </Alert>
);

/** On a low screen what has just appeared may stand below the edge. */
const showFully = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });
