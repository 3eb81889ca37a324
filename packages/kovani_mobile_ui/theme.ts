import { createTheme, type Theme } from '@mui/material/styles';

/** What the keyboard leaves of the window when a phone is held sideways, or when its letters are large. */
export const veryLow = '@media (max-height: 15rem)';

/** One theme from one colour, light and dark as the device asks; controls are large enough for a thumb. */
export function buildTheme(seedColor: string): Theme {
  return createTheme({
    cssVariables: true,
    colorSchemes: {
      light: { palette: { primary: { main: seedColor }, background: { default: '#f6f4f4' } } },
      dark: { palette: { primary: { main: '#ef8a85' }, background: { default: '#171313', paper: '#211c1c' } } },
    },
    shape: { borderRadius: 12 },
    typography: {
      fontFamily: 'Roboto, system-ui, sans-serif',
      button: { textTransform: 'none', fontWeight: 600, fontSize: '1rem', lineHeight: 1.3 },
    },
    components: {
      // A name may be one long word. Rows that give it the room that is left beside a price say "anywhere" themselves.
      MuiCssBaseline: { styleOverrides: { body: { overflowWrap: 'break-word' } } },
      MuiButton: { defaultProps: { disableElevation: true }, styleOverrides: { root: { minHeight: 48 } } },
      MuiIconButton: { defaultProps: { size: 'large' } },
      MuiTextField: { defaultProps: { fullWidth: true } },
      MuiChip: { styleOverrides: { root: { minHeight: 36 } } },
      MuiListItemIcon: { styleOverrides: { root: { minWidth: '2.25rem' } } },
      MuiListItemButton: { styleOverrides: { root: { minHeight: 56 } } },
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
