import { createTheme, type Theme } from '@mui/material/styles';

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
      button: { textTransform: 'none', fontWeight: 600, fontSize: '1rem' },
    },
    components: {
      MuiButton: { defaultProps: { disableElevation: true }, styleOverrides: { root: { minHeight: 48 } } },
      MuiTextField: { defaultProps: { fullWidth: true } },
      MuiChip: { styleOverrides: { root: { minHeight: 36 } } },
      MuiListItemButton: { styleOverrides: { root: { minHeight: 56 } } },
    },
  });
}
