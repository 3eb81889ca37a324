import Scan from '@mui/icons-material/QrCodeScanner';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader, useClose, useNavigator } from 'kovani_mobile_ui';
import { type ReactElement, useState } from 'react';
import { type CatalogVariantRow, variantLabelOfRow } from '../../catalog/variant-rows.ts';
import type { VehicleType } from '../../core/config/vehicle-types.ts';
import { AppError } from '../../core/errors.ts';
import { formatQtyWithUnit, formatRupiah } from '../../core/formats.ts';
import type { FreeLine } from '../../pos/order-line-entry.ts';
import { FreeLineDialog, QuantityDialog } from '../../pos/screens/order-line-dialogs.tsx';
import { call } from '../../screen_pieces/call.ts';
import { CodeScanScreen } from '../../screen_pieces/code-scan-screen.tsx';
import { RowList, TextAndAmount, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { useScanner } from '../../screen_pieces/scanner-keys.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { VehicleTypePicker } from '../../screen_pieces/vehicle-type-picker.tsx';
import { type PickedLine, pickedFreeLine, pickedPart, pickedService, pickedWithoutPrice } from '../picked-line.ts';
import { NewPartDialog } from './new-part-dialog.tsx';

interface AddServicePartScreenProps {
  /** Null until somebody has said it: then it is asked for first, as the prices go by it. */
  vehicleType: string | null;
  onVehicleType?: (type: VehicleType) => void;
}

/** Picks one thing for an order: work, a package with its parts, or goods. Closes with the lines that it comes to. */
export function AddServicePartScreen({ vehicleType: known, onVehicleType }: AddServicePartScreenProps) {
  const [chosen, setChosen] = useState<VehicleType | null>(null);
  const vehicleType = chosen ?? known;
  if (vehicleType !== null) return <LinePicker vehicleType={vehicleType} />;
  const choose = (type: VehicleType) => {
    setChosen(type);
    onVehicleType?.(type);
  };
  return (
    <Screen title={title}>
      <MaxWidthContainer>
        <Typography sx={{ mb: 1.5, fontWeight: 700 }}>Untuk kendaraan apa? Harga jasa mengikuti jenisnya.</Typography>
        <VehicleTypePicker value={null} onChange={choose} />
      </MaxWidthContainer>
    </Screen>
  );
}

const title = 'Tambah jasa / part';

function LinePicker({ vehicleType }: { vehicleType: string }) {
  const close = useClose<PickedLine[]>();
  const { push, showDialog } = useNavigator();
  const list = useLongSearch({ search: '' }, 100);
  const { search } = list.wanted;
  const picker = useRead(call.workshop.loadLinePicker, { vehicleType, ...list.wanted });

  const askQuantity = async (row: CatalogVariantRow) => {
    const { unitCode, isFractional } = row;
    const quantity = <QuantityDialog title={variantLabelOfRow(row)} unitCode={unitCode} isDivisible={isFractional} />;
    const qtyMilli = await showDialog<number>(quantity);
    if (qtyMilli !== undefined) close([pickedPart(row, qtyMilli)]);
  };
  const pickPackage = useAction(async (variantId: string) =>
    close(await call.workshop.expandServicePackage(variantId)),
  );
  const takeCode = async (code: string): Promise<null> => {
    const found = await call.catalog.findVariantByCode(code);
    if (!found || found.row.itemType === 'SERVICE') {
      throw new AppError('NOT_FOUND', `Barcode ${code} belum terdaftar. Tambahkan sebagai part baru.`);
    }
    await askQuantity(found.row);
    return null;
  };
  useScanner({ read: takeCode });
  const scan = useAction(async () => {
    const code = await push<string>(<CodeScanScreen title="Scan barcode part" />);
    if (code !== undefined) await takeCode(code);
  });
  const writeDown = useAction(async () => {
    const free = await showDialog<FreeLine>(<FreeLineDialog />);
    if (free) close([pickedFreeLine(free, await call.workshop.miscLineVariant(free.kind))]);
  });
  const addPart = async () => {
    const row = await showDialog<CatalogVariantRow>(<NewPartDialog name={search} />);
    if (row) await askQuantity(row);
  };

  return (
    <ListScreen
      title={title}
      actions={
        <IconButton aria-label="Scan barcode part" data-testid="add-scan" onClick={() => scan.run()}>
          <Scan />
        </IconButton>
      }
    >
      <ListSearch
        id="add-search"
        hint="Cari jasa atau part"
        value={search}
        onChange={(text) => list.change({ search: text })}
        leavesCodes
      />
      {picker && (
        <>
          <Choices title="Paket servis">
            {picker.packages.map((offered) => (
              <ChoiceRow
                key={offered.variantId}
                id={`add-package-${offered.itemName}`}
                title={offered.label}
                details={`Jasa + ${offered.partCount} part`}
                price={offered.price}
                onClick={() => pickPackage.run(offered.variantId)}
              />
            ))}
          </Choices>
          <Choices title="Jasa">
            {picker.services.map((offered) => (
              <ChoiceRow
                key={offered.variantId}
                id={`add-service-${offered.itemName}`}
                title={offered.label}
                price={offered.price}
                onClick={() => close([pickedService(offered)])}
              />
            ))}
          </Choices>
          <Choices title="Belum ada harga untuk kendaraan ini">
            {picker.withoutPrice.map((name) => (
              <ChoiceRow
                key={name}
                id={`add-unpriced-${name}`}
                title={name}
                details="Kasir memberi harga di order"
                onClick={() => close([pickedWithoutPrice(name)])}
              />
            ))}
          </Choices>
          <Choices title="Part">
            {picker.parts.map((row) => (
              <ChoiceRow
                key={row.variantId}
                id={`add-part-${variantLabelOfRow(row)}`}
                title={variantLabelOfRow(row)}
                details={`Stok ${formatQtyWithUnit(row.onHandMilli ?? 0, row.unitCode)}`}
                price={row.sellPrice}
                onClick={() => askQuantity(row)}
              />
            ))}
          </Choices>
          <RowList>
            {picker.hasMoreParts && (
              <ChoiceRow
                // More parts take its place: a double tap isn't meant for one of them.
                key={picker.parts.length}
                id="add-more-parts"
                title="Tampilkan part lain"
                onClick={() => list.readMore(picker.parts.length)}
              />
            )}
            <ChoiceRow
              id="add-free"
              title="Tulis sendiri (tanpa katalog)"
              details="Jasa atau part yang tidak ada di daftar; tidak memotong stok"
              onClick={() => writeDown.run()}
            />
            {picker.mayCreatePart && (
              <ChoiceRow id="add-new-part" title="Part baru" details="Masuk katalog & stok" onClick={addPart} />
            )}
          </RowList>
        </>
      )}
    </ListScreen>
  );
}

/** A group of rows with its title; nothing without rows. */
function Choices({ title, children }: { title: string; children: ReactElement[] }) {
  if (children.length === 0) return null;
  return (
    <>
      <Box sx={{ px: 2 }}>
        <SectionHeader title={title} />
      </Box>
      <RowList>{children}</RowList>
    </>
  );
}

interface ChoiceRowProps {
  id: string;
  title: string;
  details?: string;
  price?: number;
  onClick: () => void;
}

const ChoiceRow = ({ id, title, details, price, onClick }: ChoiceRowProps) => (
  <ListItemButton divider data-testid={id} onClick={onClick}>
    <TextAndAmount amount={price !== undefined && formatRupiah(price)}>
      <ListItemText primary={withWholeQuantities(title)} secondary={details} />
    </TextAndAmount>
  </ListItemButton>
);
