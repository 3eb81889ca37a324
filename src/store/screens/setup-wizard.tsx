/*
 * Collects everything a new store needs on one screen, creates the store, and then tries to put it
 * on the map. Typed fields live in the form and the three choices in a draft of their own, because
 * the mode feeds the starting map answers that the form is built from. Submitting runs the field
 * checks and then the creation. Only a failure to create the store stops the sequence; whatever
 * goes wrong later is reported after the wizard has been left, since the store already exists.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { type FormEvent, useState } from 'react';
import {
  normalizeUsername,
  phoneRule,
  pinPattern,
  pinRule,
  usernamePattern,
  usernameRule,
} from '../../core/account-checks.ts';
import { warrantyFooter, workshopPreset } from '../../core/config/store-presets.ts';
import { errorMessageText } from '../../core/errors.ts';
import { joinWithAnd } from '../../core/formats.ts';
import { appIdentity, type WorkshopMode } from '../../core/identity.ts';
import { toInternationalPhone } from '../../core/phone.ts';
import { trimOrNull } from '../../core/texts.ts';
import { restoreError } from '../../core/worker-protocol.ts';
import { mapPointProblem } from '../../directory/map-point-entry.ts';
import { type MapAnswers, usualMapAnswers } from '../../directory/new-store-on-map.ts';
import { call } from '../../screen_pieces/call.ts';
import { Draft, useDraft } from '../../screen_pieces/drafts.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { PinField, RadioRows } from '../../screen_pieces/fields.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { TermsAcceptRow } from '../../screen_pieces/terms-accept-row.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import { type HeardFrom, heardFromAnswers } from '../heard-from.ts';
import { type MapStepFields, SetupMapStep } from './setup-map-step.tsx';

/**
 * Fields takes its text fields from this object, so a field added here is typed and starts blank
 * without further work.
 */
const emptyFields = {
  storeName: '',
  address: '',
  storePhone: '',
  ownerName: '',
  username: '',
  pin: '',
  pinRepeat: '',
  ownerPhone: '',
};

type Fields = typeof emptyFields & MapStepFields;

/** Apart from the fields, as the usual answers of some of those follow the mode. */
interface Choices {
  /**
   * Also decides the usual map answers and the receipt text in the summary.
   */
  mode: WorkshopMode;
  heardFrom: HeardFrom | null;
  termsAccepted: boolean;
}

/**
 * The terms start unaccepted, which keeps the submit button disabled until the user ticks them.
 */
const noChoices: Choices = { mode: appIdentity.modeQuestion.preset, heardFrom: null, termsAccepted: false };

/**
 * Gives a message for each field that is wrong and undefined for each that is fine. Address, store
 * phone and the map's category, types and region are not checked, so they can't hold up the store.
 */
function checkFields(fields: Fields) {
  // Blanks count as empty: "   " is trimmed to "" and gives "Wajib diisi".
  const needed = (text: string) => (text.trim() === '' ? 'Wajib diisi' : undefined);
  const phone = fields.ownerPhone.trim();
  // The phone is optional, so an empty one passes. Otherwise it needs at most 30 characters after
  // trimming and must convert to an international number.
  const isPhoneRight = phone === '' || (phone.length <= 30 && toInternationalPhone(phone) !== null);
  // The username is tested in its normalized form, so spelling that normalizing repairs is not
  // refused. The map point counts only while the store is to be shown; with "later" the expression
  // is false and becomes undefined, so a bad point in the hidden fields can't block the form.
  return {
    storeName: needed(fields.storeName),
    ownerName: needed(fields.ownerName),
    username: usernamePattern.test(normalizeUsername(fields.username)) ? undefined : usernameRule,
    pin: pinPattern.test(fields.pin) ? undefined : pinRule,
    pinRepeat: fields.pinRepeat === fields.pin ? undefined : 'PIN tidak sama',
    ownerPhone: isPhoneRight ? undefined : phoneRule,
    location: (fields.showsOnMap && mapPointProblem(fields.location, 'ID')) || undefined,
  };
}

/** One form from nothing to a working store with its owner signed in. */
export function SetupWizard() {
  const { backToFirst } = useNavigator();
  const { showError, showMessage } = useFeedback();
  // The initializer function makes the draft once; later renders get the same object, which
  // useDraft reads and choose changes.
  const [choices] = useState(() => new Draft('new-store-choices', noChoices));
  const { mode, heardFrom, termsAccepted } = useDraft(choices);
  // Merges into the earlier choices, so a caller names only what changes and the other two stay.
  const choose = (choice: Partial<Choices>) => choices.change((earlier) => ({ ...earlier, ...choice }));

  // The order matters: the store first, then its map profile, then leaving the wizard, and the
  // messages last.
  const create = async (values: Fields) => {
    // If this rejects, nothing below runs and the wizard is not left. If it resolves, the store
    // exists, and the list holds what failed afterwards.
    const failures = await call.workshop.setUpWorkshop({
      store: {
        name: values.storeName,
        address: trimOrNull(values.address),
        phone: trimOrNull(values.storePhone),
      },
      owner: { name: values.ownerName, phone: values.ownerPhone, username: values.username, pin: values.pin },
      workshopMode: mode,
      heardFrom,
    });
    // False when the user chose "later", so no map message follows. putOnMap turns its own
    // failures into text, so backToFirst is reached either way.
    const mapText = values.showsOnMap && (await putOnMap(values));
    backToFirst();
    if (mapText) showMessage(mapText, { seconds: 6 });
    // Errors arrive in the form in which they were carried over from the worker and are restored
    // before being shown, one message for each.
    for (const failure of failures) showError(restoreError(failure));
  };
  // Built anew on each render, so the usual map answers follow the mode chosen at that moment. The
  // map is offered with "yes" already selected.
  const known: Fields = { ...emptyFields, showsOnMap: true, ...usualMapAnswers(mode) };
  const form = useForm(known, create, {
    check: checkFields,
    draft: 'new-store',
    secrets: ['pin', 'pinRepeat'],
  });
  const { busy, field } = form;
  useUnsavedCheck(form);
  // Without preventDefault the browser would submit the form itself and load a page. The terms are
  // tested here as well as on the button, so this handler can't start a creation without them.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (termsAccepted) void form.submit();
  };

  return (
    <Screen title="Buat toko baru">
      <MaxWidthContainer>
        <Stack component="form" ref={form.ref} noValidate sx={{ gap: 2, pb: 4 }} onSubmit={submit}>
          <SectionHeader title="Data usaha" />
          <TextField
            label={appIdentity.businessNameLabel}
            {...field('storeName')}
            slotProps={{ htmlInput: { autoCapitalize: 'words' } }}
          />
          <TextField label="Alamat (opsional)" {...field('address')} />
          <TextField label="No. HP / WhatsApp toko (opsional)" type="tel" {...field('storePhone')} />

          <SectionHeader title={appIdentity.modeQuestion.label} />
          <RadioRows
            label={appIdentity.modeQuestion.label}
            options={appIdentity.modeQuestion.options.map(({ value, label, description }) => ({
              id: `setup-${value}`,
              value,
              label,
              hint: description,
            }))}
            value={mode}
            onChange={(value) => {
              // A creation under way already holds the mode it was started with; changing it now
              // would make the screen show something else than the store gets.
              if (!busy) choose({ mode: value });
            }}
          />

          <SetupMapStep form={form} />

          <SectionHeader title="Akun Pemilik" />
          <TextField
            label="Nama pemilik"
            {...field('ownerName')}
            slotProps={{ htmlInput: { autoCapitalize: 'words' } }}
          />
          <TextField
            label="Username"
            {...field('username', '3–32 huruf kecil/angka, mis. ani')}
            slotProps={{
              htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', autoComplete: 'off', spellCheck: false },
            }}
          />
          <PinField label="PIN (4–8 angka)" {...field('pin')} />
          <PinField label="Ulangi PIN" {...field('pinRepeat')} />
          <TextField
            label="No. HP pemilik (opsional)"
            type="tel"
            {...field('ownerPhone', 'Untuk Akun Kovani. Login tetap dengan PIN.')}
          />

          <HeardFromQuestion answer={heardFrom} onChanged={(answer) => choose({ heardFrom: answer })} />
          <PresetSummary mode={mode} />

          <TermsAcceptRow accepted={termsAccepted} onChanged={(accepted) => choose({ termsAccepted: accepted })} />
          <SaveButton type="submit" size="large" data-testid="create-store" busy={busy} disabled={!termsAccepted}>
            Buat toko
          </SaveButton>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

/** Says what has become of the new store's place on the map. The store is there, whatever happens to it. */
async function putOnMap({ group, types, serviceModes, place, location }: MapAnswers): Promise<string> {
  // An error becomes text rather than being thrown: thrown, it would end create before backToFirst
  // and leave the user in the wizard for a store that already exists.
  try {
    const missing = await call.directory.putNewStoreOnMap({ group, types, serviceModes, place, location });
    // The answer lists what the profile still lacks. An empty list means that the store is on the
    // map; otherwise the message names the gaps.
    return missing.length === 0
      ? 'Toko dibuat. Usaha Anda tampil di peta Kovani.'
      : `Toko dibuat. Belum tampil di peta: belum ada ${joinWithAnd(missing)}. Lengkapi dari kartu "Lengkapi profil peta".`;
  } catch (error) {
    return `Toko dibuat. Profil peta belum tersimpan: ${errorMessageText(error)}`;
  }
}

interface HeardFromQuestionProps {
  answer: HeardFrom | null;
  /**
   * Null withdraws the answer.
   */
  onChanged: (answer: HeardFrom | null) => void;
}

/**
 * Tapping the selected chip again clears it, the same as the skip button, which shows only once
 * there is something to clear. The cast is needed because Object.entries gives its keys as plain
 * strings.
 */
function HeardFromQuestion({ answer, onChanged }: HeardFromQuestionProps) {
  return (
    <Box>
      <SectionHeader title="Tahu Kovani dari mana?" />
      <Typography variant="body2" color="textSecondary" sx={{ mb: 1 }}>
        Boleh dilewati.
      </Typography>
      <ChipRow>
        {Object.entries(heardFromAnswers).map(([code, label]) => (
          <ChoiceChip
            key={code}
            id={`heard-from-${code}`}
            label={label}
            selected={code === answer}
            onClick={() => onChanged(code === answer ? null : (code as HeardFrom))}
          />
        ))}
      </ChipRow>
      {answer && <Button onClick={() => onChanged(null)}>Lewati</Button>}
    </Box>
  );
}

/**
 * Of the three lines only the receipt text depends on the mode; categories and units come from the
 * one preset.
 */
function PresetSummary({ mode }: { mode: WorkshopMode }) {
  const { categories, units } = workshopPreset;
  return (
    <Card>
      <CardContent>
        <Typography sx={{ fontWeight: 600 }}>{appIdentity.setupSummaryTitle}</Typography>
        <Box component="ul" sx={{ pl: 2.5, mb: 0 }}>
          <li>Kategori: {categories.join(', ')}</li>
          <li>Satuan tambahan: {units.map((unit) => unit.name).join(', ')}</li>
          <li>Tulisan di bawah nota: "{warrantyFooter(mode)}" (bisa diubah nanti)</li>
        </Box>
      </CardContent>
    </Card>
  );
}
