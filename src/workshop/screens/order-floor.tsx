import ChevronRight from '@mui/icons-material/ChevronRight';
import Inspection from '@mui/icons-material/FactCheckOutlined';
import Lift from '@mui/icons-material/GarageOutlined';
import NoLift from '@mui/icons-material/NotInterestedOutlined';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { useNavigator } from 'kovani_mobile_ui';
import type { ReactElement } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { InspectionScreen } from './inspection-screen.tsx';

/** Where the vehicle stands, and what was found on the way around it. */
export function OrderFloor({ order: { id, details, road } }: { order: ServiceOrderView }) {
  const { push, showSheet } = useNavigator();
  const chooseLift = useAction(async () => {
    const lifts = road.lifts.map((lift) => ({ answer: lift, icon: Lift, label: lift, id: `bay-${lift}` }));
    const none = { answer: '', icon: NoLift, label: 'Tanpa lift', id: 'bay-none' };
    const choices = [none, ...lifts].map((choice) => ({ ...choice, selected: choice.answer === (details.bay ?? '') }));
    const chosen = await showSheet<string>(<ChoiceSheet title="Pilih lift" choices={choices} />);
    if (chosen !== undefined) await call.workshop.setOrderBay(id, chosen);
  });
  if (road.lifts.length === 0 && road.inspection === null) return null;
  return (
    <Card>
      {road.lifts.length > 0 && (
        <FloorRow id="order-bay" icon={<Lift />} onClick={() => chooseLift.run()}>
          {`Lift: ${details.bay ?? 'belum dipilih'}`}
        </FloorRow>
      )}
      {road.inspection !== null && (
        <FloorRow id="order-inspection" icon={<Inspection />} onClick={() => push(<InspectionScreen orderId={id} />)}>
          {road.inspection ? `Inspeksi: ${road.inspection}` : 'Inspeksi kendaraan'}
        </FloorRow>
      )}
    </Card>
  );
}

interface FloorRowProps {
  id: string;
  icon: ReactElement;
  onClick: () => void;
  children: string;
}

const FloorRow = ({ id, icon, onClick, children }: FloorRowProps) => (
  <ListItemButton data-testid={id} onClick={onClick}>
    <ListItemIcon>{icon}</ListItemIcon>
    <ListItemText primary={children} />
    <ChevronRight />
  </ListItemButton>
);
