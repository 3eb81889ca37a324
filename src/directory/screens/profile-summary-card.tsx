/*
 * Sums up the outlet in three rows: categories, place and opening hours. It has no state and
 * changes nothing; the texts come from the same helpers as those of the preview card, so both word
 * them alike.
 */
import Category from '@mui/icons-material/CategoryOutlined';
import Place from '@mui/icons-material/PlaceOutlined';
import Schedule from '@mui/icons-material/Schedule';
import Card from '@mui/material/Card';
import { IconRow } from '../../core/screens/icon-row.tsx';
import { categorySummary, hoursSummary, placeSummary } from '../outlet-summary.ts';
import type { ProfileFields } from '../profile-fields.ts';

interface ProfileSummaryCardProps {
  fields: ProfileFields;
  /**
   * Comes separately because the hours aren't among the form's fields; hoursSummary takes both.
   */
  openingHoursJson: string | null;
}

/** What customers read of the outlet first, as it is filled in. */
export const ProfileSummaryCard = ({ fields, openingHoursJson }: ProfileSummaryCardProps) => (
  <Card variant="outlined" sx={{ display: 'grid', gap: 1, p: 2 }}>
    <IconRow icon={<Category />}>{categorySummary(fields)}</IconRow>
    <IconRow icon={<Place />}>{placeSummary(fields)}</IconRow>
    <IconRow icon={<Schedule />}>{hoursSummary(fields, openingHoursJson)}</IconRow>
  </Card>
);
