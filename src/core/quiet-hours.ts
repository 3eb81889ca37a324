/** So late and so early nobody is written to about what can wait. */
export const quietHours = { quietFrom: 21, quietTo: 7 } as const;

export function isQuietTime(time: Date): boolean {
  const hour = time.getHours();
  return hour >= quietHours.quietFrom || hour < quietHours.quietTo;
}
