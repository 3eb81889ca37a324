import ChevronRight from '@mui/icons-material/ChevronRight';
import Unread from '@mui/icons-material/MarkEmailUnreadOutlined';
import Card from '@mui/material/Card';
import { CenteredNotice, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { CardList, ListRow } from '../../screen_pieces/list-row.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { DebtLinkRequestCard } from './debt-link-request-card.tsx';

/** Leads to what debtors have sent, as long as something waits there. */
export function DebtLinkInboxCard({ count }: { count: number }) {
  const { push } = useNavigator();
  if (count === 0) return null;
  return (
    <Card>
      <ListRow
        divider={false}
        icon={<Unread color="secondary" />}
        title={`Dari tautan rincian (${count})`}
        details="Bukti transfer atau permintaan yang perlu Anda cek"
        trailing={<ChevronRight />}
        data-testid="link-inbox-card"
        onClick={() => push(<DebtLinkInboxScreen />)}
      />
    </Card>
  );
}

function DebtLinkInboxScreen() {
  const requests = useRead(call.receivables.pendingDebtLinkRequests);
  return (
    <Screen title="Dari tautan rincian">
      {requests?.length === 0 && <CenteredNotice>Tidak ada yang perlu dicek.</CenteredNotice>}
      <MaxWidthContainer>
        <CardList gap={1}>
          {requests?.map((request) => (
            <DebtLinkRequestCard key={request.id} request={request} showsName />
          ))}
        </CardList>
      </MaxWidthContainer>
    </Screen>
  );
}
