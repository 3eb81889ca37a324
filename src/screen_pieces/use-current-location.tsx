import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { useEffect, useRef } from 'react';
import { type GpsPoint, toMicroDegrees } from '../core/places/geo-point.ts';
import { locateDevice } from '../platform/browser/geolocation.ts';
import type { GpsProblem } from '../platform/geolocation.ts';
import { type Action, useAction } from './use-action.ts';

const longestWaitSeconds = 20;

/** Finds where the device is now; null when the user was told what is in the way, or has left the screen meanwhile. */
export function useCurrentLocation(): Action<[], GpsPoint | null> {
  const { showDialog } = useNavigator();
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return useAction(async () => {
    const position = await locateDevice(longestWaitSeconds);
    if (!isShown.current) return null;
    if (typeof position === 'string') {
      void showDialog(<GpsProblemDialog problem={position} />);
      return null;
    }
    const { latitude, longitude, accuracyM } = position;
    return { latE6: toMicroDegrees(latitude), lngE6: toMicroDegrees(longitude), accuracyM };
  });
}

const problemTexts: Readonly<Record<GpsProblem, string>> = {
  denied: 'Izin lokasi tidak diberikan. Tekan lagi lalu pilih "Izinkan" agar titik cabang bisa diambil dari GPS.',
  deniedForever:
    'Izin lokasi untuk aplikasi ini dimatikan. Buka Pengaturan HP → Izin → Lokasi, lalu pilih "Izinkan hanya saat aplikasi digunakan".',
  serviceOff: 'Lokasi (GPS) di HP ini mati. Nyalakan lokasi, lalu tekan lagi.',
  timeout: 'GPS belum mendapat sinyal. Pindah ke dekat pintu toko atau ke luar ruangan, lalu coba lagi.',
  failed: 'Lokasi HP tidak bisa dibaca. Tempel tautan Google Maps sebagai gantinya.',
};

/** A browser can't open the phone's settings, so it tells the way. */
const settingsPaths: Readonly<Partial<Record<GpsProblem, string>>> = {
  deniedForever: `Kalau di sana sudah diizinkan: buka Chrome → ⋮ → Setelan → Setelan situs → Lokasi, ketuk ${location.host}, lalu pilih "Izinkan".`,
  serviceOff: 'Geser layar dari atas ke bawah, lalu ketuk "Lokasi".',
};

function GpsProblemDialog({ problem }: { problem: GpsProblem }) {
  const close = useClose();
  const path = settingsPaths[problem];
  return (
    <>
      <DialogTitle>Lokasi belum didapat</DialogTitle>
      <DialogContent data-testid={`gps-problem-${problem}`}>
        <DialogContentText>{problemTexts[problem]}</DialogContentText>
        {path && <DialogContentText sx={{ mt: 2 }}>{path}</DialogContentText>}
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Tutup</Button>
      </DialogActions>
    </>
  );
}
