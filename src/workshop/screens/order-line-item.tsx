import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import Typography from '@mui/material/Typography';
import { TextAndAmount, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { agreedBeforeText } from '../../service_orders/former-prices.ts';
import type { OrderLineRow } from '../order-line-row.ts';

interface OrderLineItemProps {
  row: OrderLineRow;
  /** Null where there is nothing to do about it. */
  onClick: (() => void) | null;
}

/** A line of an order. */
export function OrderLineItem({ row, onClick }: OrderLineItemProps) {
  const { key, line, isDeclined, work, decision, formerTotal, part, warranty, amount } = row;
  const former = formerTotal !== null && ({ text: agreedBeforeText(formerTotal), tone: 'warning' } as const);
  const contents = (
    <TextAndAmount amount={amount}>
      <Typography sx={{ textDecoration: isDeclined ? 'line-through' : undefined }}>
        {withWholeQuantities(line.description)}
      </Typography>
      <Typography variant="body2" color="textSecondary">
        {work}
      </Typography>
      {[decision, former, part].map(
        (remark) =>
          remark && (
            <Typography key={remark.text} variant="body2" sx={{ fontWeight: 600, color: `${remark.tone}.main` }}>
              {remark.text}
            </Typography>
          ),
      )}
      {warranty && <Typography variant="body2">{warranty}</Typography>}
    </TextAndAmount>
  );
  return onClick ? (
    <ListItemButton data-testid={key} onClick={onClick}>
      {contents}
    </ListItemButton>
  ) : (
    <ListItem component="div" data-testid={key}>
      {contents}
    </ListItem>
  );
}
