const hit = 40;
const refusal = [80, 60, 300];

/** For the hand of somebody who looks at the goods: a tick for a code that was read, a long buzz for a refusal. */
export const scanSignal = {
  read: () => navigator.vibrate?.(hit),
  refused: () => navigator.vibrate?.(refusal),
};
