import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';

interface ReportCardProps {
  title: string;
  /** Says there is nothing, where there is nothing. */
  empty?: string | false;
  children?: ReactNode;
}

/** A part of a report: its name, and lines of labels and figures. */
export const ReportCard = ({ title, empty, children }: ReportCardProps) => (
  <Card variant="outlined" component="section">
    <CardContent>
      <Typography component="h2" sx={{ mb: 0.5, fontWeight: 700 }}>
        {title}
      </Typography>
      {empty && <Typography color="textSecondary">{empty}</Typography>}
      {children}
    </CardContent>
  </Card>
);
