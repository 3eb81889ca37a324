/*
 * Previews the card that customers will see, with name, categories, place and opening hours. It
 * keeps no state: each line is worked out anew from the given fields by the helpers for outlet
 * summaries, so it follows the form whenever it is drawn with new values.
 */
import Place from '@mui/icons-material/PlaceOutlined';
import Schedule from '@mui/icons-material/Schedule';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { IconRow } from '../../screen_pieces/icon-row.tsx';
import { categorySummary, hoursSummary, placeSummary, publicDisplayName } from '../outlet-summary.ts';
import type { ProfileEditor } from '../profile-editor.ts';
import type { ProfileFields } from '../profile-fields.ts';

interface ProfilePreviewCardProps {
  fields: ProfileFields;
  /**
   * Supplies what the fields don't hold: the opening hours, and what publicDisplayName needs
   * besides the typed name.
   */
  editor: ProfileEditor;
}

/** What customers read of the outlet first, as it is filled in. */
export const ProfilePreviewCard = ({ fields, editor }: ProfilePreviewCardProps) => (
  <Card data-testid="pp-preview" sx={{ display: 'flex', flexDirection: 'column', gap: 1, p: 2 }}>
    <Typography component="h2" variant="body2" color="textSecondary">
      Pratinjau kartu pelanggan
    </Typography>
    <div>
      <Typography sx={{ fontWeight: 700, overflowWrap: 'anywhere' }}>{publicDisplayName(editor, fields)}</Typography>
      <Typography color="primary">{categorySummary(fields)}</Typography>
    </div>
    <IconRow icon={<Place />} oneLine>
      {placeSummary(fields)}
    </IconRow>
    <IconRow icon={<Schedule />}>{hoursSummary(fields, editor.openingHoursJson)}</IconRow>
  </Card>
);
