const longestKey = 16;

/** A plate as it is compared, however it was typed: "b 1234-xyz" is "B1234XYZ". */
export const plateKey = (plate: string): string => plate.toUpperCase().replace(/[^A-Z0-9]/g, '');

/** The same as people read it: "B 1234 XYZ". */
export const displayPlate = (plate: string): string => plateKey(plate).replace(/[A-Z](?=[0-9])|[0-9](?=[A-Z])/g, '$& ');

/** What is wrong with a plate, or null. */
export function validatePlate(plate: string): string | null {
  const { length } = plateKey(plate);
  if (length === 0) return 'Nomor plat wajib diisi';
  return length > longestKey ? `Nomor plat terlalu panjang (maks. ${longestKey} huruf/angka)` : null;
}
