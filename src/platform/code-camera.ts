/**
 * Shows what the back camera sees in a view, and reports each code in sight, again and again while it stays there.
 * Gives what ends it; fails with an error whose name says why there is no camera.
 */
export type WatchCodes<View> = (view: View, onCode: (code: string) => void) => Promise<() => void>;
