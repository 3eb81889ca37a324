/*
 * Shows how an outlet stands on the public site, in two separate pieces that load the same listing
 * status by outlet id. One is a panel with the public link, the warnings and how the last
 * publication went; the other is a card that asks for a look at what is shown, until the status no
 * longer calls for it. Both render nothing before the status has been read.
 */
import CheckCircle from '@mui/icons-material/CheckCircle';
import Schedule from '@mui/icons-material/Schedule';
import Share from '@mui/icons-material/ShareOutlined';
import Globe from '@mui/icons-material/TravelExploreOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { fullDateTime } from '../../core/dates.ts';
import { publicSite } from '../../platform/browser/server-address.ts';
import { shareText } from '../../platform/browser/share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ListingStatus as Status } from '../listing-status.ts';

interface ListingStatusProps {
  outletId: string;
  /** What the form says, which may not be saved yet. */
  isListed: boolean;
}

/** Whether customers find the outlet, and where. Takes no room for one that isn't to be found. */
export function ListingStatus({ outletId, isListed }: ListingStatusProps) {
  // This is the saved state, while `isListed` comes from the form, so the two can disagree until
  // the form is saved.
  const status = useRead(call.directory.loadListingStatus, outletId);
  const { showMessage } = useFeedback();
  // Only the outcome "copied" gets a message, since copying leaves nothing to see on the screen.
  const share = useAction(async (url: string) => {
    if ((await shareText({ subject: publicSite, text: url })) === 'copied') showMessage('Tautan disalin');
  });
  // Any one of the three is enough. A switch just turned on in the form shows the panel before
  // saving, and an outlet that still has a public link keeps it even when the switch is off.
  if (!status || !(isListed || status.isListed || status.url)) return null;
  // The link decides between the two looks of the panel, not the switch: a listed outlet without a
  // `url` still reads as not shown yet, with the clock and the grey background.
  const { url, warnings, lastPublication } = status;
  return (
    <Stack
      data-testid="pp-status"
      sx={{
        p: 1.5,
        gap: 1,
        borderRadius: 1,
        backgroundColor: url ? 'success.container' : 'action.hover',
      }}
    >
      <Stack direction="row" sx={{ gap: 1, color: url ? 'success.main' : 'text.secondary' }}>
        {url ? <CheckCircle /> : <Schedule />}
        <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere', minWidth: 0 }}>
          {url ? `Tampil di ${publicSite}` : `Belum tampil di ${publicSite} · akan tampil setelah terkirim`}
        </Typography>
      </Stack>
      {url && (
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
          <Typography variant="body2" sx={{ flex: '1 1 12rem', overflowWrap: 'anywhere', userSelect: 'text' }}>
            {url}
          </Typography>
          <Button startIcon={<Share />} disabled={share.busy} data-testid="pp-share" onClick={() => share.run(url)}>
            Bagikan
          </Button>
        </Stack>
      )}
      {warnings.map((warning) => (
        <Typography key={warning} variant="body2">
          • {warning}
        </Typography>
      ))}
      {lastPublication && (
        <Typography variant="body2" color="textSecondary" data-testid="pp-push-status">
          {publicationText(lastPublication)}
        </Typography>
      )}
    </Stack>
  );
}

/**
 * The same `at` reads in two ways: with a problem it is the time of the last attempt, without one
 * the time of the last sending. The problem's own text goes into the sentence as it is.
 */
const publicationText = ({ at, problem }: NonNullable<Status['lastPublication']>): string =>
  problem
    ? `Belum terkirim ke ${publicSite} (${problem}). Dicoba lagi otomatis. Terakhir dicoba ${fullDateTime(at)}.`
    : `Terakhir dikirim ke ${publicSite} ${fullDateTime(at)}.`;

/** Asks once to look at a listing that shows more than its owner had agreed to. */
export function ListingReview({ outletId }: { outletId: string }) {
  const status = useRead(call.directory.loadListingStatus, outletId);
  // Confirming sends the outlet id alone. The card keeps no memory of it, and goes away when the
  // status that it reads stops asking for a review.
  const confirm = useAction(call.directory.confirmPublicConsent, 'Terima kasih, data yang tampil sudah Anda periksa');
  // Covers a status that hasn't arrived as well as one that needs no review, so the card doesn't
  // flash up while loading.
  if (!status?.needsReview) return null;
  return (
    <Card data-testid="pp-review" sx={{ p: 1.5 }}>
      <Stack direction="row" sx={{ gap: 1.5 }}>
        <Globe color="secondary" />
        <Typography sx={{ minWidth: 0, overflowWrap: 'anywhere' }}>
          Sekarang usaha Anda tampil di {publicSite}. Periksa yang tampil.
        </Typography>
      </Stack>
      <Stack sx={{ alignItems: 'flex-end', mt: 1 }}>
        <Button
          variant="contained"
          disabled={confirm.busy}
          data-testid="pp-review-ok"
          onClick={() => confirm.run(outletId)}
        >
          Sudah sesuai
        </Button>
      </Stack>
    </Card>
  );
}
