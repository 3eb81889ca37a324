import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { selectPeriodPreset } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { CommissionPayouts } from './commission-payouts.tsx';
import { CommissionReportView } from './commission-report-view.tsx';
import { CommissionRules } from './commission-rules.tsx';
import { RuleDialog } from './rule-dialog.tsx';

type Panel = 'report' | 'rules' | 'payouts';

/** What everybody earned, by which rules, and what they were paid. */
export function CommissionsScreen() {
  const { showDialog } = useNavigator();
  const [panel, setPanel] = useState<Panel>('report');
  const [period, setPeriod] = useState(selectPeriodPreset('month'));
  const rules = useRead(call.commissions.loadCommissionRules);
  const addRule = () => rules && void showDialog(<RuleDialog rule={null} choices={rules} />);
  return (
    <ListScreen
      title="Komisi mekanik"
      add={panel === 'rules' && { label: 'Aturan baru', id: 'commission-rule-add', onClick: addRule }}
    >
      <Tabs
        variant="scrollable"
        value={panel}
        onChange={(_, chosen: Panel) => setPanel(chosen)}
        sx={{
          position: 'sticky',
          top: 0,
          zIndex: 1,
          flexShrink: 0,
          bgcolor: 'background.default',
          '& .MuiTab-root': { flexGrow: 1 },
        }}
      >
        <Tab value="report" label="Laporan" />
        <Tab value="rules" label="Aturan" />
        <Tab value="payouts" label="Pembayaran" />
      </Tabs>
      {panel === 'report' && <CommissionReportView period={period} onPeriodChanged={setPeriod} />}
      {panel === 'rules' && rules && <CommissionRules page={rules} />}
      {panel === 'payouts' && <CommissionPayouts />}
    </ListScreen>
  );
}
