import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';

interface ReportCardProps {
  id?: string;
  title: string;
  /** Stands beside the title. */
  trailing?: string;
  /** Says that there is nothing, where there is nothing. */
  empty?: string | false;
  children?: ReactNode;
}

/** A part of a report: its name, and lines of labels and figures. */
export const ReportCard = ({ id, title, trailing, empty, children }: ReportCardProps) => (
  <Card component="section" data-testid={id}>
    <CardContent>
      <Stack direction="row" sx={{ mb: 0.5, gap: 2, alignItems: 'baseline', justifyContent: 'space-between' }}>
        <Typography component="h2" sx={{ fontWeight: 700 }}>
          {title}
        </Typography>
        {trailing && <Typography color="textSecondary">{trailing}</Typography>}
      </Stack>
      {empty && <Typography color="textSecondary">{empty}</Typography>}
      {children}
    </CardContent>
  </Card>
);
