import { createTheme, type Theme } from '@mui/material/styles';

/** What the keyboard leaves of the window when a phone is held sideways. */
export const veryLow = '@media (max-height: 240px)';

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
      MuiButton: { defaultProps: { disableElevation: true }, styleOverrides: { root: { minHeight: 48 } } },
      MuiIconButton: { defaultProps: { size: 'large' } },
      MuiTextField: { defaultProps: { fullWidth: true } },
      MuiChip: { styleOverrides: { root: { minHeight: 36 } } },
      MuiListItemButton: { styleOverrides: { root: { minHeight: 56 } } },
      MuiDialog: {
        styleOverrides: {
          paper: { margin: 16, width: 'calc(100% - 32px)', maxHeight: 'calc(100% - 32px)' },
        },
      },
      // Above the keyboard of a phone held sideways nothing may stand still but what is being typed.
      MuiDialogContent: { styleOverrides: { root: { [veryLow]: { flexShrink: 0, overflowY: 'visible' } } } },
    },
  });
}
