import All from '@mui/icons-material/AllInclusive';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import Chip from '@mui/material/Chip';
import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { SupplierEntry } from '../supplier-search.ts';

interface SupplierFilterProps {
  /** The stable key of the chip; those of the suppliers begin with it. */
  id: string;
  /** What else the list of suppliers tells of each. */
  hintOf: (supplier: SupplierEntry) => string | null;
  /** Null for all of them. */
  onChange: (supplierId: string | null) => void;
}

/** Narrows a list down to one supplier. */
export function SupplierFilter({ id, hintOf, onChange }: SupplierFilterProps) {
  const { showSheet } = useNavigator();
  const [chosen, setChosen] = useState<SupplierEntry | null>(null);
  const choose = (supplier: SupplierEntry | null) => {
    setChosen(supplier);
    onChange(supplier?.id ?? null);
  };
  const ask = useAction(async () => {
    const suppliers = await call.purchasing.searchSuppliers();
    const answer = await showSheet<SupplierEntry | null>(
      <ChoiceSheet
        title="Supplier"
        choices={[
          { answer: null, icon: All, label: 'Semua supplier' },
          ...suppliers.map((supplier) => ({
            answer: supplier,
            icon: Truck,
            label: supplier.name,
            hint: hintOf(supplier),
            selected: supplier.id === chosen?.id,
            id: `${id}-${supplier.id}`,
          })),
        ]}
      />,
    );
    if (answer !== undefined) choose(answer);
  });
  return (
    <Chip
      icon={<Truck />}
      label={chosen?.name ?? 'Semua supplier'}
      color={chosen ? 'primary' : 'default'}
      variant={chosen ? 'filled' : 'outlined'}
      data-testid={id}
      onClick={() => ask.run()}
      onDelete={chosen ? () => choose(null) : undefined}
      sx={{ alignSelf: 'start' }}
    />
  );
}
