/*
 * Shows the technical details that would go with a report, folded away at first, with a switch to
 * leave them out. The choice belongs to the parent: the switch reports through onChange, and the
 * new isIncluded comes back as a prop. That one flag decides the summary line and whether the text
 * is shown at all.
 */
import ExpandMore from '@mui/icons-material/ExpandMore';
import Accordion from '@mui/material/Accordion';
import AccordionDetails from '@mui/material/AccordionDetails';
import AccordionSummary from '@mui/material/AccordionSummary';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { SwitchRow } from '../../screen_pieces/fields.tsx';

interface TechnicalInfoProps {
  /**
   * Shown with its line breaks kept, and broken anywhere when a long word would leave the screen.
   */
  text: string;
  isIncluded: boolean;
  onChange: (isIncluded: boolean) => void;
}

/** What the app tells of itself, for the user to read and to leave out. */
export const TechnicalInfo = ({ text, isIncluded, onChange }: TechnicalInfoProps) => (
  <Accordion data-testid="support-diag">
    <AccordionSummary expandIcon={<ExpandMore />}>
      <ListItemText
        primary="Info teknis yang ikut terkirim"
        secondary={isIncluded ? 'Tidak ada nama, nomor HP, atau transaksi pelanggan.' : 'Tidak disertakan'}
      />
    </AccordionSummary>
    <AccordionDetails>
      <SwitchRow id="support-diag-switch" label="Sertakan info teknis" checked={isIncluded} onChange={onChange} />
      {isIncluded && (
        <Typography
          data-testid="support-diag-text"
          sx={{ fontFamily: 'monospace', fontSize: '0.75rem', whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' }}
        >
          {text}
        </Typography>
      )}
    </AccordionDetails>
  </Accordion>
);
