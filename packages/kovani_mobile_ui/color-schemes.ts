import { argbFromHex, Hct, hexFromArgb, TonalPalette } from '@material/material-color-utilities';

/** A colour for letters, lines and filled buttons, and a quiet ground for whole areas, each with what is readable on it. */
export interface ColorRole {
  main: string;
  contrastText: string;
  container: string;
  onContainer: string;
}

type RoleName =
  /** The one thing to do on a screen. */
  | 'primary'
  /** What can be done besides, and what is chosen. */
  | 'secondary'
  | 'error'
  /** Ready, paid, in stock. */
  | 'success'
  /** Waits for somebody. */
  | 'warning'
  /** Should have been done by now. */
  | 'late'
  /** Money that somebody owes. */
  | 'owed'
  | 'info';

export interface ColorScheme extends Record<RoleName, ColorRole> {
  background: { default: string; paper: string };
  text: { primary: string; secondary: string };
  /** Lines around what can be typed in or tapped. */
  outline: string;
  divider: string;
}

/** Of greys and of all that is quiet: beside it a red is red, and not a darker pink. */
const quietHue = 265;

/**
 * The colours of the app, light and dark, from the one of the brand. They differ in lightness as Material 3 has it, so that
 * whatever stands on its ground can be read. It is done while the app is built: an old phone needs a moment for it.
 */
export function colorSchemes(seedColor: string): { light: ColorScheme; dark: ColorScheme } {
  const { hue, chroma } = Hct.fromInt(argbFromHex(seedColor));
  const tone = (ownHue: number, ownChroma: number, lightness: number) =>
    hexFromArgb(TonalPalette.fromHueAndChroma(ownHue, ownChroma).tone(lightness));
  const scheme = (isDark: boolean): ColorScheme => {
    const role = (ownHue: number, ownChroma: number, groundChroma = ownChroma / 3): ColorRole => ({
      main: tone(ownHue, ownChroma, isDark ? 80 : 40),
      contrastText: tone(ownHue, ownChroma, isDark ? 20 : 100),
      container: tone(ownHue, groundChroma, isDark ? 30 : 90),
      onContainer: tone(ownHue, ownChroma, isDark ? 90 : 25),
    });
    const neutral = (light: number, dark: number) => tone(quietHue, 2, isDark ? dark : light);
    return {
      primary: role(hue, chroma),
      secondary: role(quietHue, 14, 14),
      error: role(25, 84),
      success: role(145, 48),
      warning: role(75, 60),
      late: role(48, 84),
      owed: role(305, 48),
      info: role(240, 44),
      background: { default: neutral(95, 6), paper: neutral(100, 12) },
      text: { primary: neutral(10, 90), secondary: neutral(38, 72) },
      outline: neutral(60, 55),
      divider: neutral(88, 26),
    };
  };
  return { light: scheme(false), dark: scheme(true) };
}
