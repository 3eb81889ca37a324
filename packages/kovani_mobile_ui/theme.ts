import { createTheme, type Theme } from '@mui/material/styles';
import type { ColorRole, ColorScheme } from './color-schemes.ts';

declare module '@mui/material/styles' {
  interface PaletteColor extends ColorRole {}
  interface SimplePaletteColorOptions extends ColorRole {}
  interface Palette extends Pick<ColorScheme, 'late' | 'owed' | 'outline'> {}
  interface PaletteOptions extends Pick<ColorScheme, 'late' | 'owed' | 'outline'> {}
}

/** What the keyboard or another app leaves of the window when a phone is held sideways, or when its letters are large. */
export const veryLow = '@media (max-height: 15rem)';

/** A phone whose letters are so large that some labels are longer than a line: there things stand below each other. */
export const largeLetters = '@container window (max-width: 20rem)';

/** Of cards, and of the ground on which rows stand. */
const groundRadius = 16;

/**
 * Light and dark as the device asks. Whatever can be read or filled in has a lighter ground than the screen, without shadow
 * or frame: cards, fields and lists, whose rows share one; controls are large enough for a thumb. The colour of the brand is
 * for the one thing to do on a screen: buttons beside it are quiet. What is chosen, and where the keyboard is, has a quiet
 * frame, as grounds differ too little to be told apart in sunlight.
 */
export function buildTheme(palettes: { light: ColorScheme; dark: ColorScheme }): Theme {
  const quietButton = {
    props: { color: 'primary' as const },
    style: { color: 'var(--mui-palette-text-primary)', borderColor: 'var(--mui-palette-outline)' },
  };
  /** Filled, but not the one thing to do. */
  const tonalButton = {
    props: { variant: 'contained' as const, color: 'secondary' as const },
    style: {
      color: 'var(--mui-palette-secondary-onContainer)',
      '&&:not(.Mui-disabled)': { backgroundColor: 'var(--mui-palette-secondary-container)' },
    },
  };
  const chosen = {
    color: 'var(--mui-palette-secondary-onContainer)',
    backgroundColor: 'var(--mui-palette-secondary-container)',
  };
  /** It takes no room, so nothing moves when something is chosen. */
  const chosenInFrame = { ...chosen, boxShadow: 'inset 0 0 0 2px var(--mui-palette-secondary-main)' };
  return createTheme({
    cssVariables: true,
    colorSchemes: { light: { palette: withActions(palettes.light) }, dark: { palette: withActions(palettes.dark) } },
    shape: { borderRadius: 12 },
    typography: {
      fontFamily: 'Roboto, system-ui, sans-serif',
      // Titles of screens and dialogs: with large letters, the rest needs the room more.
      h6: { fontWeight: 700, fontSize: 'min(1.25rem, 28px)', lineHeight: 1.25 },
      button: { textTransform: 'none', fontWeight: 600, fontSize: '1rem', lineHeight: 1.3 },
    },
    components: {
      // A name may be one long word. Rows that give it the room that is left beside a price say "anywhere" themselves.
      MuiCssBaseline: {
        styleOverrides: {
          // Digits of equal width: amounts below each other can be compared, and one that changes doesn't tremble.
          body: { overflowWrap: 'break-word', fontVariantNumeric: 'tabular-nums' },
          // Unlike a media query, a container knows how large the letters are. It looks again only when its room changes,
          // so a padding that nobody sees grows with them.
          '#app, .MuiDialog-root': { container: 'window / inline-size', paddingRight: '0.004rem' },
          // Said once for the page, and not for each button: long lists have hundreds of them.
          '.MuiButtonBase-root.Mui-focusVisible': { outline: '2px solid', outlineOffset: -2 },
        },
      },
      // The browser has letters of its own for buttons.
      MuiButtonBase: { styleOverrides: { root: { font: 'inherit' } } },
      MuiButton: {
        defaultProps: { disableElevation: true },
        styleOverrides: {
          root: { minHeight: 48, borderRadius: 28, variants: [tonalButton] },
          outlined: { variants: [quietButton] },
          text: { variants: [quietButton] },
        },
      },
      // In the dark, what lies above the rest would have a grey veil.
      MuiPaper: { styleOverrides: { root: { backgroundImage: 'none' } } },
      // A frame is for those that stand on a ground like their own, or that are marked.
      MuiCard: { defaultProps: { elevation: 0 }, styleOverrides: { root: { borderRadius: groundRadius } } },
      MuiList: {
        styleOverrides: {
          root: {
            overflow: 'clip',
            borderRadius: groundRadius,
            backgroundColor: 'var(--mui-palette-background-paper)',
            // Lines stand between rows only.
            '& > li:last-child, & > li:last-child > *': { borderBottomColor: 'transparent' },
          },
        },
      },
      // Large letters need the room more than what stands beside them.
      MuiSvgIcon: { styleOverrides: { fontSizeMedium: { fontSize: 'min(1.5rem, 32px)' } } },
      MuiIconButton: { defaultProps: { size: 'large' } },
      MuiFab: { styleOverrides: { extended: { height: 'auto', minHeight: 48, paddingBlock: 8, lineHeight: 1.3 } } },
      MuiTextField: { defaultProps: { fullWidth: true, color: 'secondary' } },
      // In its frame a label has one line. Above it, it takes as many as it needs.
      MuiInputLabel: {
        styleOverrides: {
          root: { [largeLetters]: { position: 'static', transform: 'none', maxWidth: 'none', whiteSpace: 'normal' } },
        },
      },
      MuiOutlinedInput: {
        styleOverrides: {
          root: { backgroundColor: 'var(--mui-palette-background-paper)' },
          notchedOutline: { '& > legend': { [largeLetters]: { maxWidth: 0.01 } } },
        },
      },
      MuiInputBase: { styleOverrides: { input: { '&::placeholder': { fontSize: 'min(1em, 20px)' } } } },
      // Says why a field is locked.
      MuiFormHelperText: {
        styleOverrides: { root: { '&.Mui-disabled': { color: 'var(--mui-palette-text-secondary)' } } },
      },
      MuiSwitch: { defaultProps: { color: 'secondary' } },
      MuiCheckbox: { defaultProps: { color: 'secondary' } },
      MuiRadio: { defaultProps: { color: 'secondary' } },
      MuiTabs: {
        defaultProps: { textColor: 'secondary', indicatorColor: 'secondary' },
        styleOverrides: {
          list: { [largeLetters]: { flexWrap: 'wrap' } },
          // It knows one row only.
          indicator: { [largeLetters]: { display: 'none' } },
        },
      },
      MuiTab: {
        styleOverrides: { root: { [largeLetters]: { '&.Mui-selected': { boxShadow: 'inset 0 -2px currentColor' } } } },
      },
      MuiChip: {
        styleOverrides: {
          root: { minHeight: 40, height: 'auto' },
          // As wide as once it is chosen.
          outlined: { '& .MuiChip-icon': { marginRight: -5 } },
          filled: {
            variants: [
              {
                props: { color: 'secondary' },
                style: { ...chosenInFrame, '&&:hover, &&.Mui-focusVisible': chosenInFrame },
              },
            ],
          },
        },
      },
      MuiListItemIcon: { styleOverrides: { root: { minWidth: 'min(2.25rem, 44px)' } } },
      MuiCircularProgress: { defaultProps: { 'aria-label': 'Memuat' } },
      // What unfolds is a detail, no chapter of its screen.
      MuiAccordion: {
        defaultProps: { elevation: 0, disableGutters: true, slotProps: { heading: { component: 'div' } } },
        styleOverrides: { root: { borderRadius: groundRadius, '&::before': { display: 'none' } } },
      },
      MuiListItemButton: { styleOverrides: { root: { minHeight: 56, '&&.Mui-selected': chosen } } },
      MuiToggleButton: { styleOverrides: { root: { '&&.Mui-selected': chosenInFrame } } },
      MuiToggleButtonGroup: {
        styleOverrides: {
          root: {
            [largeLetters]: {
              flexWrap: 'wrap',
              gap: 8,
              '&& > button': { flex: '1 1 auto', width: 'auto', margin: 0, border: '1px solid', borderRadius: 12 },
            },
          },
        },
      },
      MuiDialog: {
        styleOverrides: {
          paper: { margin: 16, width: 'calc(100% - 32px)', maxHeight: 'calc(100% - 32px)' },
        },
      },
      // Large letters need a second line for the buttons.
      MuiDialogActions: {
        defaultProps: { disableSpacing: true },
        styleOverrides: { root: { flexWrap: 'wrap', gap: 8 } },
      },
      // Above the keyboard nothing may stand still but what is being typed.
      MuiDialogContent: { styleOverrides: { root: { [veryLow]: { flexShrink: 0, overflowY: 'visible' } } } },
    },
  });
}

/** What can be tapped may be a word or a number instead of an icon, and must be read as well. */
const withActions = (palette: ColorScheme) => ({ ...palette, action: { active: palette.text.secondary } });
