/*
 * Lets the user describe a problem, add pictures and send it all to the support team. The form
 * holds the values, while `ChosenPhotos` works beside it for pictures that are being picked. On
 * sending, both are joined and handed to `submitReport`, after which a sheet asks whether the user
 * wants to read the report. The screen's closing value carries the answer: the report's id, or
 * nothing.
 */
import PhotoCamera from '@mui/icons-material/PhotoCameraOutlined';
import PhotoLibrary from '@mui/icons-material/PhotoLibraryOutlined';
import Button from '@mui/material/Button';
import FormHelperText from '@mui/material/FormHelperText';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useClose, useClosed, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { PhotoSource } from '../../platform/photos.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { ChosenPhotos, usePhotoSource } from '../../screen_pieces/photo-picker.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { mostLetters, mostPhotoBytes, mostPictures } from '../report-limits.ts';
import { type SupportCategory, supportCategories } from '../ticket.ts';
import { ReportPhoto } from './report-photo.tsx';
import { ReportSentSheet } from './report-sent-sheet.tsx';
import { SupportHoursNote } from './support-hours-note.tsx';
import { TechnicalInfo } from './technical-info.tsx';

export interface ReportScreenProps {
  /** Where the user came from, such as "help". */
  lastScreen: string;
  /**
   * Together with `text` this fills in the form beforehand; the user can still change both.
   */
  category?: SupportCategory;
  text?: string;
}

interface ReportValues {
  category: SupportCategory | null;
  text: string;
  /**
   * Stays empty when the device does not ask for a number, because its field is then not drawn.
   */
  whatsapp: string;
  photos: Uint8Array[];
  /**
   * Never sent as such: it decides whether `place` goes along or null.
   */
  withDiagnostics: boolean;
}

/** Tells the maker's team what went wrong. Closes with the report's id when the user wants to see it. */
export function ReportScreen({ lastScreen, category, text = '' }: ReportScreenProps) {
  // The same value is used to load the technical info on display and to send the report.
  const place = { lastScreen, locale: navigator.language };
  const device = useRead(call.support.loadReportForm, place);
  const { showSheet } = useNavigator();
  const close = useClose<string>();
  const closed = useClosed();
  const untouched: ReportValues = { category: category ?? null, text, whatsapp: '', photos: [], withDiagnostics: true };
  // The initializer runs once, so the same object serves every render. Created directly in the
  // body, it would be replaced each time and lose track of its pictures.
  const [chosen] = useState(() => new ChosenPhotos<Uint8Array>());
  const form = useForm(untouched, async ({ withDiagnostics, ...report }) => {
    // Adds what `chosen` yields to the pictures already in the form, so this list can differ from
    // the thumbnails on screen. `submitReport` counts again and refuses more than three.
    const photos = [...report.photos, ...(await chosen.read())];
    const sent = await call.support.submitReport({ ...report, photos, place: withDiagnostics ? place : null });
    // The screen may have been closed during the sending. The report has been handed over by then,
    // but the sheet must not open over another screen.
    if (closed.aborted) return;
    // A report that is still queued has no number, so the sheet may get null here.
    const wantsToRead = await showSheet<boolean>(<ReportSentSheet number={sent.number} />);
    // The client id exists even without a number, so a waiting report can be opened as well.
    close(wantsToRead ? sent.clientId : undefined);
  });
  // Keeps the screen open while sending, as the cancel button is disabled for the same time.
  useStayOpen(form.busy);
  // Collects errors that belong to no single input, such as the server's refusal, which is thrown
  // with the field `report`.
  const { error, helperText } = form.mark('report');
  return (
    <Screen title="Lapor kendala">
      {device && (
        <MaxWidthContainer>
          <Stack ref={form.ref} sx={{ gap: 2 }}>
            <Typography>Ceritakan apa yang terjadi. Tim Kovani akan membalas di sini.</Typography>
            <SupportHoursNote />
            <Typography component="h2" sx={{ fontWeight: 600 }}>
              Jenis kendala
            </Typography>
            <ChipRow>
              {Object.entries(supportCategories).map(([key, label]) => (
                <ChoiceChip
                  key={key}
                  id={`support-cat-${key}`}
                  label={label}
                  selected={form.values.category === key}
                  onClick={() => form.change({ category: key as SupportCategory })}
                />
              ))}
            </ChipRow>
            <TextField
              label="Apa yang terjadi?"
              placeholder="Contoh: saat cetak struk, aplikasi tertutup sendiri."
              multiline
              minRows={4}
              maxRows={8}
              slotProps={{
                htmlInput: { 'data-testid': 'support-story', maxLength: mostLetters, autoCapitalize: 'sentences' },
              }}
              {...form.field('text')}
            />
            {device.whatsAppRequired && (
              <TextField
                label="Nomor WhatsApp Anda"
                type="tel"
                slotProps={{ htmlInput: { 'data-testid': 'support-whatsapp' } }}
                {...form.field('whatsapp', 'Tim Kovani menghubungi nomor ini bila perlu.')}
              />
            )}
            <ReportPhotos form={form} chosen={chosen} />
            <TechnicalInfo
              text={device.diagnostics}
              isIncluded={form.values.withDiagnostics}
              onChange={(withDiagnostics) => form.change({ withDiagnostics })}
            />
            {error && (
              <FormHelperText error aria-invalid tabIndex={-1} data-testid="support-error" sx={{ fontSize: '1rem' }}>
                {helperText}
              </FormHelperText>
            )}
            <Stack direction="row" sx={{ gap: 1, justifyContent: 'flex-end' }}>
              <Button disabled={form.busy} onClick={() => close()}>
                Batal
              </Button>
              <SaveButton
                busy={form.busy}
                busyText="Mengirim…"
                data-testid="support-send"
                onClick={() => form.submit()}
              >
                Kirim
              </SaveButton>
            </Stack>
          </Stack>
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

/** They lie on this device only from the moment the report is sent. */
function ReportPhotos({ form, chosen }: { form: Form<ReportValues>; chosen: ChosenPhotos<Uint8Array> }) {
  // Asks for pictures of at most 3200 on the longest side, which keeps most photos well within the
  // size limit checked below.
  const takeFrom = usePhotoSource({ longestSide: 3200, quality: 0.8 });
  const { showMessage } = useFeedback();
  // The count is part of each thumbnail's key: going from three pictures to two turns `3 0` into
  // `2 0`, so all thumbnails are built anew.
  const { photos } = form.values;
  const add = async (source: PhotoSource) => {
    // Picking takes time, and the form may change meanwhile. That is why the new picture is added
    // to `form.current()` and not to the `photos` of this render, which could bring back a removed
    // picture or drop an added one.
    const photo = await chosen.add((onChosen) => takeFrom(source, onChosen));
    if (!photo) return;
    // Measured in bytes; exactly 8 × 1024 × 1024 = 8,388,608 is still accepted. A larger picture
    // is left out and the others stay.
    if (photo.length > mostPhotoBytes) showMessage('Gambar terlalu besar. Pilih gambar lain.');
    else form.change({ photos: [...form.current().photos, photo] });
  };
  // With three pictures both buttons are disabled, until one is removed.
  const isFull = photos.length >= mostPictures;
  return (
    <>
      <Typography component="h2" sx={{ fontWeight: 600 }}>
        Tambah gambar (tidak wajib)
      </Typography>
      {photos.length > 0 && (
        <ChipRow>
          {photos.map((photo, index) => (
            <ReportPhoto
              // With their number: a photo that is removed takes its button along.
              // biome-ignore lint/suspicious/noArrayIndexKey: the same photo may be there twice
              key={`${photos.length} ${index}`}
              photo={photo}
              onRemove={() => form.change({ photos: photos.filter((other) => other !== photo) })}
            />
          ))}
        </ChipRow>
      )}
      <ChipRow>
        <Button
          variant="outlined"
          startIcon={<PhotoCamera />}
          disabled={isFull}
          data-testid="support-photo"
          onClick={() => add('CAMERA')}
        >
          Ambil foto
        </Button>
        <Button
          variant="outlined"
          startIcon={<PhotoLibrary />}
          disabled={isFull}
          data-testid="support-gallery"
          onClick={() => add('GALLERY')}
        >
          Pilih dari galeri
        </Button>
      </ChipRow>
      <Typography variant="body2" color="textSecondary">
        Pastikan gambar tidak memuat data pelanggan yang tidak perlu.
      </Typography>
    </>
  );
}
