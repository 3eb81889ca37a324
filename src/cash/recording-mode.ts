/** With shifts every cashier answers for an own drawer; without, the outlet has one drawer a day. */
export type CashRecordingMode = 'SHIFT' | 'NO_SHIFT';

export const isCashRecordingMode = (mode: unknown): mode is CashRecordingMode =>
  mode === 'SHIFT' || mode === 'NO_SHIFT';

export const cashModeLabels: Readonly<Record<CashRecordingMode, string>> = {
  NO_SHIFT: 'Tanpa shift',
  SHIFT: 'Dengan shift',
};

/** What the home menu calls the screen of the drawer. */
export const shiftTileLabel = (mode: CashRecordingMode): string => (mode === 'NO_SHIFT' ? 'Uang laci' : 'Shift & kas');

export const onlyOwnerChangesCash = 'Hanya Pemilik yang bisa mengganti cara mencatat uang laci.';
