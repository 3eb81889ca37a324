import Store from '@mui/icons-material/StorefrontOutlined';
import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import type { ServiceOrderView } from '../order-view.ts';

/** Says why an order can only be looked at here. */
export const OtherBranchNotice = ({ order: { otherBranchNotice, locationName } }: { order: ServiceOrderView }) =>
  otherBranchNotice && (
    <Alert severity="warning" icon={<Store />}>
      <AlertTitle>Order milik cabang {locationName ?? 'lain'}</AlertTitle>
      {otherBranchNotice}
    </Alert>
  );
