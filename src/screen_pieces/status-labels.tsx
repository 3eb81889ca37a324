import CardGiftcard from '@mui/icons-material/CardGiftcard';
import ConfirmationNumber from '@mui/icons-material/ConfirmationNumberOutlined';
import Box from '@mui/material/Box';
import type { ReactNode } from 'react';
import { type StampProgress, washCardProgressText } from '../core/stamp-progress.ts';

type Tone = 'info' | 'warning' | 'late' | 'owed' | 'success' | 'error' | 'secondary';

interface StatusLabelProps {
  tone: Tone;
  bold?: boolean;
  id?: string;
  children: ReactNode;
}

/** What all status labels look like. */
export function StatusLabel({ tone, bold = false, id, children }: StatusLabelProps) {
  return (
    <Box
      component="span"
      data-testid={id}
      sx={{
        display: 'inline-flex',
        flexShrink: 0,
        maxWidth: '100%',
        alignItems: 'center',
        gap: 0.75,
        px: 1,
        py: 0.25,
        borderRadius: '8px',
        color: `${tone}.onContainer`,
        backgroundColor: `${tone}.container`,
        fontSize: '0.75rem',
        fontWeight: bold ? 700 : 600,
        '& svg': { fontSize: '1.125rem' },
      }}
    >
      {children}
    </Box>
  );
}

const documentStatuses: Readonly<Record<string, [label: string, tone: Tone]>> = {
  DRAFT: ['Draf', 'warning'],
  POSTED: ['Stok diubah', 'success'],
  CANCELLED: ['Dibatalkan', 'error'],
};

/** For stock counts. */
export function DocumentStatusChip({ status }: { status: string }) {
  const [label, tone] = documentStatuses[status] ?? [status, 'warning'];
  return <StatusLabel tone={tone}>{label}</StatusLabel>;
}

const workTones: Readonly<Record<string, Tone>> = {
  IN_PROGRESS: 'warning',
  WAITING_PARTS: 'warning',
  NEED_INFO: 'warning',
  READY: 'success',
  PICKED_UP: 'secondary',
  CANCELLED: 'error',
};

interface StatusChipProps {
  status: string;
  labels: Readonly<Record<string, string>>;
  id?: string;
}

/** For service orders and support reports; each brings its own words. */
export function StatusChip({ status, labels, id }: StatusChipProps) {
  return (
    <StatusLabel tone={workTones[status] ?? 'info'} id={id}>
      {labels[status] ?? status}
    </StatusLabel>
  );
}

/** How soon a vehicle should come for service. */
export function DueBadge({ due }: { due: string }) {
  const [label, tone]: [string, Tone] =
    due === 'OVERDUE' ? ['Lewat', 'late'] : due === 'SOON' ? ['Segera', 'warning'] : ['Belum', 'secondary'];
  return (
    <StatusLabel tone={tone} bold>
      {label}
    </StatusLabel>
  );
}

export function WashCardBadge({ state }: { state: StampProgress }) {
  const progress = washCardProgressText(state);
  return (
    <StatusLabel tone={state.full ? 'success' : 'info'} bold id="wash-card">
      {state.full ? <CardGiftcard /> : <ConfirmationNumber />}
      {state.full ? `Kartu cuci penuh (${progress}) · cuci berikutnya GRATIS` : `Kartu cuci: ${progress}`}
    </StatusLabel>
  );
}
