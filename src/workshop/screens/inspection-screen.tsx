import Note from '@mui/icons-material/EditNoteOutlined';
import Camera from '@mui/icons-material/PhotoCameraOutlined';
import Propose from '@mui/icons-material/PlaylistAdd';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import ToggleButton from '@mui/material/ToggleButton';
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { CardList } from '../../screen_pieces/list-row.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { type InspectionGrade, inspectionGrades, isFinding } from '../inspection/inspection-grades.ts';
import type { InspectionPointState } from '../inspection/vehicle-inspection.ts';
import { useOrderCamera } from './use-order-camera.ts';

/** The round that a mechanic makes about a vehicle, with one tap for each point. */
export function InspectionScreen({ orderId }: { orderId: string }) {
  const { answer: inspection, refusal } = useReadOrRefusal(call.workshop.loadInspection, orderId);
  if (!inspection) return <RefusedScreen refusal={refusal} />;
  const { template, summary, points, isChangeable } = inspection;
  const findings = points.filter(({ grade, isProposed }) => isFinding(grade) && !isProposed).length;
  return (
    <Screen
      title={`Inspeksi ${template === 'CAR' ? 'mobil' : 'motor'}`}
      footer={isChangeable && <ProposeButton orderId={orderId} findings={findings} />}
    >
      <MaxWidthContainer>
        <Typography data-testid="inspection-summary" sx={{ mb: 2, fontWeight: 700 }}>
          {summary ? `Hasil: ${summary}` : 'Belum ada titik yang dinilai'}
        </Typography>
        <CardList gap={1.5}>
          {points.map((point) => (
            <PointCard key={point.key} orderId={orderId} point={point} isChangeable={isChangeable} />
          ))}
        </CardList>
      </MaxWidthContainer>
    </Screen>
  );
}

function ProposeButton({ orderId, findings }: { orderId: string; findings: number }) {
  const { showMessage } = useFeedback();
  const propose = useAction(async () => {
    const count = await call.workshop.findingsToEstimate(orderId);
    showMessage(
      count > 0
        ? `${count} usulan ditambahkan ke estimasi — kasir memberi harga`
        : 'Semua temuan sudah ada di estimasi',
    );
  });
  return (
    <MaxWidthContainer>
      <SaveButton
        fullWidth
        startIcon={<Propose />}
        busy={propose.busy}
        disabled={findings === 0}
        data-testid="inspection-to-estimate"
        onClick={() => propose.run()}
      >
        Jadikan usulan estimasi{findings > 0 && ` (${findings})`}
      </SaveButton>
    </MaxWidthContainer>
  );
}

const gradeColors = { OK: 'success', ATTENTION: 'warning', URGENT: 'error' } as const;

interface PointProps {
  orderId: string;
  point: InspectionPointState;
}

function PointCard({ orderId, point, isChangeable }: PointProps & { isChangeable: boolean }) {
  const { key, label, note, photoCount, isProposed } = point;
  return (
    <Card component="section" data-testid={`check-${key}`} sx={{ p: 1.5 }}>
      <Stack direction="row" sx={{ alignItems: 'center', minHeight: 48 }}>
        <Typography component="h2" sx={{ flexGrow: 1, fontWeight: 700 }}>
          {label}
        </Typography>
        {isChangeable && <PointButtons orderId={orderId} point={point} />}
      </Stack>
      {note && <Typography sx={{ overflowWrap: 'anywhere' }}>{note}</Typography>}
      {photoCount > 0 && (
        <Typography variant="body2" color="textSecondary" data-testid={`check-photos-${key}`}>
          {photoCount} foto
        </Typography>
      )}
      {isProposed && (
        <Typography variant="body2" color="textSecondary">
          Sudah jadi usulan estimasi
        </Typography>
      )}
      <GradeButtons orderId={orderId} point={point} isChangeable={isChangeable} />
    </Card>
  );
}

function PointButtons({ orderId, point }: PointProps) {
  const { showDialog } = useNavigator();
  const { takePhoto, busy } = useOrderCamera(
    (photo) => call.workshop.addInspectionPhoto(orderId, point.key, photo),
    'Foto disimpan',
  );
  const writeNote = () => void showDialog(<PointNoteDialog orderId={orderId} point={point} />);
  return (
    <>
      <IconButton aria-label={`Catatan ${point.label}`} data-testid={`check-note-${point.key}`} onClick={writeNote}>
        <Note />
      </IconButton>
      <IconButton
        aria-label={`Foto ${point.label}`}
        loading={busy}
        data-testid={`check-photo-${point.key}`}
        onClick={takePhoto}
      >
        <Camera />
      </IconButton>
    </>
  );
}

function GradeButtons({ orderId, point, isChangeable }: PointProps & { isChangeable: boolean }) {
  const { key: pointKey, note } = point;
  const save = useAction((grade: InspectionGrade) =>
    call.workshop.saveInspectionGrades(orderId, [{ pointKey, grade, note }]),
  );
  return (
    <ToggleButtonGroup
      exclusive
      fullWidth
      disabled={!isChangeable}
      value={point.grade}
      // Null is a tap on the grade that it has.
      onChange={(_, grade: InspectionGrade | null) => grade && save.run(grade)}
      sx={{ mt: 1 }}
    >
      {(Object.keys(inspectionGrades) as InspectionGrade[]).map((grade) => (
        <ToggleButton
          key={grade}
          value={grade}
          data-testid={`grade-${pointKey}-${grade}`}
          sx={{
            minHeight: 48,
            lineHeight: 1.2,
            color: `${gradeColors[grade]}.main`,
            // As strong as the theme's own colour of what is chosen.
            '&&.Mui-selected, &&.Mui-selected:hover': {
              bgcolor: `${gradeColors[grade]}.container`,
              color: `${gradeColors[grade]}.onContainer`,
            },
          }}
        >
          {inspectionGrades[grade]}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  );
}

/** A point about which there is something to say needs attention, unless somebody has graded it. */
function PointNoteDialog({ orderId, point }: PointProps) {
  const close = useClose();
  const form = useForm({ note: point.note ?? '' }, async ({ note }) => {
    const grade = (point.grade ?? 'ATTENTION') as InspectionGrade;
    await call.workshop.saveInspectionGrades(orderId, [{ pointKey: point.key, grade, note }]);
    close();
  });
  return (
    <FormDialog form={form} title={point.label} submitLabel="Simpan" submitId="check-note-save">
      <TextField
        label="Catatan"
        placeholder="mis. kampas tinggal 2 mm"
        autoFocus
        multiline
        {...form.field('note')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'check-note' } }}
      />
    </FormDialog>
  );
}
