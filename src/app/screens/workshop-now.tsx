import Build from '@mui/icons-material/BuildOutlined';
import CarRepair from '@mui/icons-material/CarRepairOutlined';
import Ready from '@mui/icons-material/CheckCircleOutlined';
import Due from '@mui/icons-material/EventRepeatOutlined';
import Waiting from '@mui/icons-material/HourglassEmptyOutlined';
import Approval from '@mui/icons-material/HowToRegOutlined';
import Parts from '@mui/icons-material/Inventory2Outlined';
import Unbilled from '@mui/icons-material/PriorityHigh';
import Late from '@mui/icons-material/ScheduleOutlined';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { NoticeCard } from '../../screen_pieces/home-pieces.tsx';
import { RevenueCard } from '../../screen_pieces/revenue-card.tsx';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import type { JobCounts } from '../../workshop/job-counts.ts';
import { BoardCounts } from '../../workshop/screens/board-counts.tsx';
import { ServiceDueScreen } from '../../workshop/screens/service-due-screen.tsx';
import { useVehicleIntake } from '../../workshop/screens/use-vehicle-intake.tsx';
import { WorkshopBoardScreen } from '../../workshop/screens/workshop-board-screen.tsx';
import type { WorkshopHome } from '../../workshop/workshop-home.ts';

/** How the workshop stands: today's figures, the way in for a vehicle, what waits where and for whom. */
export function WorkshopNow({ today, jobs, unbilled, arrivedParts, dueCount }: WorkshopHome & { dueCount: number }) {
  const { push, showSheet } = useNavigator();
  const takeVehicleIn = useVehicleIntake();
  const openOrder = useOpenOrder();
  const [arrived, ...others] = arrivedParts;
  const showArrived = async () => {
    if (others.length > 0 && !arrivedParts.some(({ isFetched }) => isFetched)) {
      await push(<WorkshopBoardScreen opened="parts" />);
      return;
    }
    const id = others.length > 0 ? await showSheet<string>(<ArrivedOrders orders={arrivedParts} />) : arrived?.id;
    if (id) openOrder(id);
  };
  return (
    <>
      {today && (
        <RevenueCard
          id="home-today"
          title="Hari ini"
          amount={formatRupiah(today.revenue)}
          isOfAllOutlets={today.isOfAllOutlets}
          note={today.othersHeardAt && `Data HP lain sampai ${formatDayMonthTime(today.othersHeardAt)}`}
          figures={[
            { label: 'Masuk', value: String(today.receivedToday) },
            ...(jobs
              ? [
                  { label: 'Di bengkel', value: String(jobs.all - jobs.ready) },
                  { label: 'Siap', value: String(jobs.ready) },
                ]
              : []),
          ]}
        />
      )}
      {jobs ? (
        <>
          <Button
            variant="contained"
            size="large"
            startIcon={<CarRepair />}
            data-testid="home-entry"
            onClick={takeVehicleIn}
            sx={{ minHeight: 60, fontSize: '1.125rem', fontWeight: 700 }}
          >
            Kendaraan masuk
          </Button>
          <JobCounters jobs={jobs} />
        </>
      ) : (
        <Alert severity="info">
          Peran Anda tidak mengerjakan order servis. Pemilik bisa mengubahnya di Staf & PIN.
        </Alert>
      )}
      {unbilled.map(({ id, number, plate, names, amount }) => (
        <NoticeCard
          key={id}
          id="home-unbilled-card"
          title={`${number} diambil, belum masuk nota: ${names.join(', ')}`}
          text={[plate, amount > 0 && formatRupiah(amount)].filter(Boolean).join(' · ')}
          icon={Unbilled}
          open={() => openOrder(id)}
        />
      ))}
      {dueCount > 0 && (
        <NoticeCard
          id="home-due-card"
          title={`Jatuh tempo servis: ${dueCount} kendaraan`}
          text="Kirim pengingat lewat WA"
          icon={Due}
          open={() => push(<ServiceDueScreen />)}
        />
      )}
      {arrived && (
        <NoticeCard
          id="home-arrived-card"
          title={`Part sudah datang: ${arrivedParts.length} order`}
          text={arrivedParts.map(({ number, plate }) => `${number} ${plate}`).join(' · ')}
          icon={Parts}
          open={showArrived}
        />
      )}
    </>
  );
}

/** The board has none that were fetched. */
const ArrivedOrders = ({ orders }: { orders: WorkshopHome['arrivedParts'] }) => (
  <ChoiceSheet
    title="Part sudah datang"
    choices={orders.map(({ id, number, plate, isFetched }) => ({
      answer: id,
      icon: Parts,
      label: `${number} ${plate}`,
      hint: isFetched ? 'Kendaraan sudah diambil: kabari pelanggan' : 'Lanjut kerjakan',
    }))}
  />
);

const JobCounters = ({ jobs }: { jobs: JobCounts }) => (
  <BoardCounts
    counts={[
      { id: 'home-waiting', label: 'Menunggu', icon: Waiting, count: jobs.queued },
      { id: 'home-working', label: 'Dikerjakan', icon: Build, count: jobs.inProgress, opened: 'working' },
      {
        id: 'home-approval',
        label: 'Menunggu persetujuan',
        icon: Approval,
        count: jobs.awaitingApproval,
        opened: 'asked',
        isUrgent: true,
      },
      { id: 'home-parts', label: 'Menunggu part', icon: Parts, count: jobs.waitingForParts, opened: 'parts' },
      { id: 'home-ready', label: 'Siap diambil', icon: Ready, count: jobs.ready, opened: 'ready' },
      { id: 'home-late', label: 'Terlambat', icon: Late, count: jobs.overdue, opened: 'late', isUrgent: true },
    ]}
  />
);
