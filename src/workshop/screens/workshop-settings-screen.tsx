import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import { MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import type { WorkshopMode } from '../../core/identity.ts';
import { keptDays } from '../../core/kept-days.ts';
import { call } from '../../screen_pieces/call.ts';
import { RadioRows, SwitchRow } from '../../screen_pieces/fields.tsx';
import { Parts } from '../../screen_pieces/list-row.tsx';
import { SettingRow } from '../../screen_pieces/setting-row.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { readings, useRead } from '../../screen_pieces/use-read.ts';
import type { WorkshopSettings } from '../../store/workshop-settings.ts';
import { workshopModeLabels } from '../mode-labels.ts';
import { remindedDays } from '../service-due.ts';
import type { WorkshopSettingsPage } from '../settings-page.ts';
import { settingsPairText } from '../settings-pairs.ts';
import { LiftCount } from './lift-count.tsx';
import { PairSettingDialog } from './pair-setting-dialog.tsx';
import { PartDepositDialog } from './part-deposit-dialog.tsx';
import { PhotoStorageTile } from './photo-storage-tile.tsx';
import { StampCardScreen } from './stamp-card-screen.tsx';
import { WarrantyTermsField } from './warranty-terms-field.tsx';

const title = 'Setelan bengkel';

/** How the workshop works. Each change counts at once, on all of its devices. */
export function WorkshopSettingsScreen() {
  const page = useRead(call.workshop.loadWorkshopSettings);
  return (
    <Screen title={title}>
      <MaxWidthContainer>{page && <Settings {...page} />}</MaxWidthContainer>
    </Screen>
  );
}

const modes = (Object.keys(workshopModeLabels) as WorkshopMode[]).map((mode) => ({
  value: mode,
  label: workshopModeLabels[mode],
  id: `mode-${mode}`,
}));

function Settings({ settings, reminds, canSendMessages }: WorkshopSettingsPage) {
  const { push, showDialog } = useNavigator();
  const saving = useAction(async (part: Partial<WorkshopSettings>) => {
    await call.workshop.saveWorkshopSettings(part);
    // The next tap on "+" counts on from what was just saved.
    await readings.invalidateQueries();
  });
  const change = (part: Partial<WorkshopSettings>) => void saving.run(part);
  const changeMode = useAction(call.workshop.setWorkshopMode);
  const remind = useAction(call.workshop.setAutoReminder);
  const { mode, intakePhotos, partDeposit, stampCard } = settings;
  return (
    <Stack sx={{ gap: 1 }}>
      <SectionHeader title="Jenis bengkel" />
      <RadioRows label="Jenis bengkel" options={modes} value={mode} onChange={(chosen) => changeMode.run(chosen)} />
      <Card sx={{ display: 'grid', gap: 2, px: 2, py: 1.5 }}>
        <LiftCount count={settings.bays} onChange={(bays) => change({ bays })} />
        <SwitchRow
          id="opt-approve"
          label="Setujui di tempat (bawaan)"
          hint="Saat kendaraan masuk, estimasi langsung disetujui pelanggan. Matikan untuk bengkel mobil yang mengirim estimasi dulu."
          checked={settings.approveInStore}
          onChange={(approveInStore) => change({ approveInStore })}
        />
        <SwitchRow
          id="opt-mechanic"
          label="Nama mekanik di nota"
          checked={settings.showMechanic}
          onChange={(showMechanic) => change({ showMechanic })}
        />
        <SettingRow
          title="Foto saat terima (saran)"
          details={`Motor ${intakePhotos.MOTOR} · Mobil ${intakePhotos.CAR} foto · maks. ${settings.maxPhotos} per order. Dengan paket cloud foto ikut tersimpan di server (${keptDays.orderPhoto} hari setelah diambil); di HP dihapus otomatis setelah ${keptDays.photoOnDevice} hari.`}
        />
        <SwitchRow
          id="opt-photos-link"
          label="Foto tampil di tautan pelanggan"
          hint="Pelanggan melihat foto kondisi & foto inspeksi di halaman status servis."
          checked={settings.photosOnLink}
          onChange={(photosOnLink) => change({ photosOnLink })}
        />
        <PhotoStorageTile />
        <SwitchRow
          id="opt-part-dp"
          label="DP wajib saat memesan part inden"
          hint={
            partDeposit.required
              ? `DP minimal ${partDeposit.percent}% dari harga part pesanan sebelum part dipesan ke supplier`
              : 'Mati: part bisa dipesan tanpa DP'
          }
          checked={partDeposit.required}
          onChange={(required) => change({ partDeposit: { ...partDeposit, required } })}
        />
        {partDeposit.required && (
          <SettingRow
            id="opt-part-dp-edit"
            title="Besar DP part pesanan"
            details={`${partDeposit.percent}% dari harga part`}
            onClick={() => showDialog(<PartDepositDialog partDeposit={partDeposit} />)}
          />
        )}
        <SwitchRow
          id="opt-auto-reminder"
          label="Kirim pengingat servis otomatis dari HP ini"
          hint={
            canSendMessages
              ? `Sekali sehari, kendaraan yang jatuh tempo dikirimi pengingat lewat WhatsApp otomatis. Yang lewat lebih dari ${remindedDays} hari tidak dikirimi. Nyalakan di satu HP saja.`
              : 'Butuh add-on WhatsApp otomatis. Tanpa itu, kirim pengingat sendiri dari daftar Jatuh tempo servis.'
          }
          checked={reminds}
          onChange={(isOn) => remind.run(isOn)}
        />
        <SettingRow
          id="opt-reminder"
          title="Servis berikutnya (bawaan)"
          details={<Parts text={settingsPairText(settings, 'reminder')} />}
          onClick={() => showDialog(<PairSettingDialog pair="reminder" settings={settings} />)}
        />
        <SettingRow
          id="opt-warranty"
          title="Garansi jasa (bawaan)"
          details={<Parts text={settingsPairText(settings, 'warranty')} />}
          onClick={() => showDialog(<PairSettingDialog pair="warranty" settings={settings} />)}
        />
        <SettingRow
          id="opt-stamp"
          title="Kartu cap servis"
          details={stampCard.every > 0 ? `Servis ke-${stampCard.every + 1} gratis` : 'Tidak dipakai'}
          onClick={() => push(<StampCardScreen />)}
        />
        <SwitchRow
          id="opt-commission-parts"
          label="Komisi juga dari part"
          hint={
            settings.commissionOnParts
              ? 'Komisi "semua" sekarang juga dari part. Aturan khusus per part / kategori tetap berlaku.'
              : 'Bawaan: komisi "semua" hanya dari jasa. Part tetap dapat komisi bila diatur khusus per part / kategori.'
          }
          checked={settings.commissionOnParts}
          onChange={(commissionOnParts) => change({ commissionOnParts })}
        />
      </Card>
      <WarrantyTermsField terms={settings.warrantyTerms} />
    </Stack>
  );
}
