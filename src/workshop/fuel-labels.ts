/** How full the tank is, in the order of the gauge. */
export const fuelLabels: Readonly<Record<string, string>> = {
  E: 'Kosong',
  '1/4': '¼',
  '1/2': '½',
  '3/4': '¾',
  F: 'Penuh',
};
